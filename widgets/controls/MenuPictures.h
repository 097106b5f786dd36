#pragma once

class wxBitmap;
class wxMenuItem;

/// Shows the picture before the label of an item that is in its menu already. The toolkit's own way shows
/// none in items with a check mark, and on most desktops none at all.
void AddPicture(const wxMenuItem& item, const wxBitmap& picture);
