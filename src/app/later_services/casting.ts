/*
 * Builds the parts of casting and registers the gateway, the receivers and the session for lookup
 * by name. Each part is handed the ones made before it, so the order of construction follows their
 * needs.
 */
import { AirPlayCastController } from "../../cast/airplay/airplay_cast_controller.ts";
import { DlnaCastController } from "../../cast/dlna/dlna_cast_controller.ts";
import { GoogleCastController } from "../../cast/google_cast/google_cast_controller.ts";
import { UniversalCastController } from "../../cast/universal/universal_cast_controller.ts";
import { DesktopCastClient } from "../../cast_flow/desktop_cast_client.ts";
import { CastGateway } from "../../cast_flow/gateway/cast_gateway.ts";
import { CastSession } from "../../cast_flow/session/cast_session.ts";
import { CastTrackChooser } from "../../cast_flow/tracks/cast_tracks.ts";
import { followConnection } from "../../cast_flow/views/connection_prompt.ts";
import { localPlayback } from "../../player_screen/page/local_playback.ts";
import { put } from "../../services/registry.ts";

/** Everything between a film and the television. */
export function startCasting(): void {
  // The result of put is used directly, so the receivers and the session work with the gateway
  // that is registered.
  const gateway = put("castGateway", new CastGateway());
  const protocols = [
    new GoogleCastController(),
    new AirPlayCastController(new DesktopCastClient()),
    new DlnaCastController(),
  ];
  // Joins the three protocols behind one controller, which is what the session gets as its
  // receivers.
  const receivers = put("universalCastController", new UniversalCastController(protocols, gateway));
  const session = new CastSession({ receivers, gateway, tracks: new CastTrackChooser(), localPlayback });
  put("castSessionController", session);
  followConnection(session, receivers);
}
