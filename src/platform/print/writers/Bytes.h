/*
 * Builds the content of a binary file by appending numbers and text at the end. Every method hands
 * back the object itself, so calls can be chained in the order of the file's fields.
 */
#pragma once
#include <QtEndian>

namespace print {

// The content of a file that holds its numbers with the lowest byte first.
class Bytes : public QByteArray {
public:
    using QByteArray::QByteArray;

    template<class T> Bytes& Add(T value)
    {
        // The type T alone decides how many bytes are written.
        const T little = qToLittleEndian(value);
        append(reinterpret_cast<const char*>(&little), sizeof little);
        return *this;
    }
    Bytes& Small(std::initializer_list<int> values) { return AddAll<quint8>(values); }
    Bytes& Words(std::initializer_list<int> values) { return AddAll<quint16>(values); }
    Bytes& Longs(std::initializer_list<int> values) { return AddAll<quint32>(values); }
    Bytes& Letters(const QString& text)
    {
        for (const QChar c : text) Add(quint16(c.unicode()));
        return *this;
    }
    Bytes& Plus(const QByteArray& more) { return append(more), *this; }

private:
    template<class T> Bytes& AddAll(std::initializer_list<int> values)
    {
        // The cast keeps only the lowest bits: Small({-1, 258}) writes FF 02.
        for (const int value : values) Add(T(value));
        return *this;
    }
};

}
