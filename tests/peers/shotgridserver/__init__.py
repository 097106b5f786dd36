"""The stand-in of a ShotGrid site: `store` holds and finds entities, `production` invents some, `service` answers."""
