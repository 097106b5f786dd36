#include "widgets/controls/MenuPictures.h"

#include <wx/bitmap.h>
#include <wx/menu.h>

#include <gtk/gtk.h>

void AddPicture(const wxMenuItem& item, const wxBitmap& picture)
{
    GtkWidget* const label = gtk_bin_get_child(GTK_BIN(item.GetMenuItem()));
    GtkWidget* const row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
    g_object_ref(label);
    gtk_container_remove(GTK_CONTAINER(item.GetMenuItem()), label);
    cairo_surface_t* const surface = gdk_cairo_surface_create_from_pixbuf(
        picture.GetPixbuf(), static_cast<int>(picture.GetScaleFactor()), nullptr);
    gtk_container_add(GTK_CONTAINER(row), gtk_image_new_from_surface(surface));
    cairo_surface_destroy(surface);
    gtk_container_add(GTK_CONTAINER(row), label);
    g_object_unref(label);
    gtk_container_add(GTK_CONTAINER(item.GetMenuItem()), row);
    gtk_widget_show_all(row);
}
