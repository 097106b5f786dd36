"""What the stand-ins of the production trackers share. README.md tells how they are used.

    class Example(StandIn):
        def answer(self, request):
            return json_reply({"asked": request.path}) if request.method == "GET" else Reply(405)

    Example().run()
"""

from .media import film, picture
from .standin import Reply, Request, StandIn, json_reply, redirect, text_reply

__all__ = ["Reply", "Request", "StandIn", "film", "json_reply", "picture", "redirect", "text_reply"]
