#pragma once
#include <QByteArray>
#include <QStringList>
#include <QtEndian>
#include <bit>
#include <vector>

// Reads the cells of an .xls file the way other programs find them: through its sectors and records. Numbers come as they are stored.
class XlsReader {
public:
    struct Sheet {
        QString name;
        std::vector<std::vector<QString>> cells;
    };
    explicit XlsReader(const QByteArray& file) : book(Stream(file))
    {
        std::vector<qsizetype> starts;
        QByteArray texts;
        std::vector<qsizetype> joints;
        for (qsizetype at = 0; at < book.size();) {
            const int kind = Word(book, at), size = Word(book, at + 2);
            const QByteArray content = book.mid(at + 4, size);
            at += 4 + size;
            if (kind == 0x85) {
                starts.push_back(Long(content, 0));
                sheets.push_back({Letters(content.mid(8)), {}});
            } else if (kind == 0xFC || kind == 0x3C) {
                joints.push_back(texts.size());
                texts += content;
            } else if (kind == 0x0A) {
                break;
            }
        }
        ReadTexts(texts, joints);
        for (size_t i = 0; i < sheets.size(); ++i) ReadSheet(sheets[i], starts[i]);
    }
    std::vector<Sheet> sheets;

private:
    static int Word(const QByteArray& b, qsizetype at) { return qFromLittleEndian<quint16>(b.constData() + at); }
    static quint32 Long(const QByteArray& b, qsizetype at) { return qFromLittleEndian<quint32>(b.constData() + at); }
    static QString Letters(const QByteArray& b) { return QString::fromUtf16(reinterpret_cast<const char16_t*>(b.constData()), b.size() / 2); }

    static QByteArray Stream(const QByteArray& file)
    {
        const auto sector = [&](quint32 number) { return file.mid(512 + qsizetype(number) * 512, 512); };
        QByteArray list = file.mid(76, 436), table;
        for (quint32 next = Long(file, 68); next < 0xFFFFFFFC; next = Long(sector(next), 508)) list += sector(next).left(508);
        for (qsizetype i = 0; i < list.size(); i += 4)
            if (const quint32 number = Long(list, i); number < 0xFFFFFFFC) table += sector(number);
        const QByteArray entry = sector(Long(file, 48)).mid(128, 128);
        QByteArray stream;
        for (quint32 next = Long(entry, 116); next < 0xFFFFFFFC; next = Long(table, qsizetype(next) * 4)) stream += sector(next);
        return stream.left(Long(entry, 120));
    }
    // Where a record goes on in the middle of a text, the next one begins with how its letters are written.
    void ReadTexts(const QByteArray& all, const std::vector<qsizetype>& joints)
    {
        qsizetype at = 8;
        for (quint32 i = 0; i < Long(all, 4); ++i) {
            const int size = Word(all, at);
            at += 3;
            QByteArray text;
            for (int c = 0; c < size; ++c, at += 2) {
                at += c && std::find(joints.begin(), joints.end(), at) != joints.end();
                text += all.mid(at, 2);
            }
            texts << Letters(text);
        }
    }
    void ReadSheet(Sheet& sheet, qsizetype at)
    {
        for (int kind = 0; kind != 0x0A;) {
            kind = Word(book, at);
            const QByteArray content = book.mid(at + 4, Word(book, at + 2));
            at += 4 + content.size();
            if (kind != 0xFD && kind != 0x203) continue;
            const size_t row = size_t(Word(content, 0)), column = size_t(Word(content, 2));
            if (sheet.cells.size() <= row) sheet.cells.resize(row + 1);
            if (sheet.cells[row].size() <= column) sheet.cells[row].resize(column + 1);
            sheet.cells[row][column] = kind == 0xFD
                                           ? texts[Long(content, 6)]
                                           : QString::number(std::bit_cast<double>(qFromLittleEndian<quint64>(content.constData() + 6)), 'g', 15);
        }
    }

    QByteArray book;
    QStringList texts;
};
