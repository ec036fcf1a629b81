#pragma once

// A dialog in which work may stand that is not saved yet. Its own buttons know what becomes of that; a log-out of the desktop must ask.
class HoldsUnsaved {
public:
    virtual bool HasUnsaved() const = 0;

protected:
    ~HoldsUnsaved() = default;
};
