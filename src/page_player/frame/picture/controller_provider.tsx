/*
 * Hands one controller down to the views of a player through a Preact context, whose default of
 * null means that no provider is above.
 */
import { createContext } from "preact";
import { useContext } from "preact/hooks";
import type { TarvixController } from "../../controller/tarvix_controller.ts";

const ControllerContext = createContext<TarvixController | null>(null);

/** Gives everything in it the controller of its player. */
export const TarvixControllerProvider = ControllerContext.Provider;

export function useController(): TarvixController {
  const controller = useContext(ControllerContext);
  // Failing here spares callers a null check of their own.
  if (!controller) throw new Error("There is no player around this view");
  return controller;
}
