"""The stand-in of ftrack: its production, its query language, its web service and its event hub."""
