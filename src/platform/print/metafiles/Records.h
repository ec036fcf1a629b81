#pragma once
#include <QtGlobal>

// The records of Windows metafiles, as far as they are read or written here.
namespace print::emf {

inline constexpr quint32 signature = 0x464D4520;

enum Record {
    Header = 1,
    PolyBezier,
    Polygon,
    Polyline,
    PolyBezierTo,
    PolylineTo,
    PolyPolyline,
    PolyPolygon,
    SetWindowSize,
    SetWindowOrigin,
    SetViewSize,
    SetViewOrigin,
    EndOfFile = 14,
    SetGroundMode = 18,
    SetFillRule,
    SetTextAlign = 22,
    SetTextColour = 24,
    MoveTo = 27,
    SaveState = 33,
    RestoreState,
    SetTransform,
    ChangeTransform,
    SelectObject,
    CreatePen,
    CreateBrush,
    Ellipse = 42,
    Rectangle,
    RoundRectangle,
    Arc,
    Chord,
    Pie,
    LineTo = 54,
    BeginPath = 59,
    EndPath,
    CloseFigure,
    FillPath,
    StrokeAndFillPath,
    StrokePath,
    ClipToPath = 67,
    CopyBits = 76,
    StretchBits,
    StretchBitmap = 81,
    CreateFont,
    Text = 84,
    PolyBezier16,    // This and the next six are the first shapes again, with 16-bit points.
    PolyPolygon16 = 91,
    CreateLongPen = 95,
};

// Objects that need no record count from here.
inline constexpr quint32 stockObjects = 0x80000000;
enum StockObject { WhiteBrush, LightBrush, GreyBrush, DarkBrush, BlackBrush, NoBrush, WhitePen, BlackPen, NoPen };

}

namespace print::wmf {

inline constexpr quint32 signature = 0x9AC6CDD7;    // of a file that tells its frame

enum Record {
    EndOfFile = 0,
    SaveState = 0x1E,
    CreatePalette = 0xF7,
    SetGroundMode = 0x102,
    SetMapMode = 0x103,
    SetFillRule = 0x106,
    RestoreState = 0x127,
    SelectObject = 0x12D,
    SetTextAlign = 0x12E,
    CreateBitmapBrush = 0x142,
    DeleteObject = 0x1F0,
    CreatePatternBrush = 0x1F9,
    SetTextColour = 0x209,
    SetWindowOrigin = 0x20B,
    SetWindowSize = 0x20C,
    LineTo = 0x213,
    MoveTo = 0x214,
    CreatePen = 0x2FA,
    CreateFont = 0x2FB,
    CreateBrush = 0x2FC,
    Polygon = 0x324,
    Polyline = 0x325,
    Ellipse = 0x418,
    Rectangle = 0x41B,
    ShortText = 0x521,
    PolyPolygon = 0x538,
    RoundRectangle = 0x61C,
    CreateRegion = 0x6FF,
    Arc = 0x817,
    Pie = 0x81A,
    Chord = 0x830,
    Text = 0xA32,
    StretchBits = 0xB41,
    StretchBitmap = 0xF43,
};

}
