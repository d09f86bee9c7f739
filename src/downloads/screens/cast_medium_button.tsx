/*
 * Draws the cast button of an entry: without a cast controller it is absent, without a connected
 * session it is there but disabled.
 */
import { findOrNull } from "../../services/registry.ts";
import { CastIcon, PillButton, pick } from "../../ui_kit/index.ts";

interface CastMediumButtonProps {
  readonly disabled?: boolean;
  readonly onTap: () => void;
}

/** Sends a medium to the connected television; nothing where nothing can be cast. */
export function CastMediumButton({ disabled = false, onTap }: CastMediumButtonProps) {
  const cast = findOrNull("castSessionController");
  if (!cast) return null;
  // Reading `.value` while drawing makes the button follow the session as it connects or ends.
  const isConnected = cast.sessionConnected.value;
  return (
    <PillButton
      look="plain"
      icon={CastIcon}
      name={isConnected ? pick("Enviar a TV", "Cast to TV") : pick("Conecta una TV primero", "Connect a TV first")}
      disabled={!isConnected || disabled}
      onTap={onTap}
    />
  );
}
