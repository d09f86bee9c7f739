/** The pictures of the players behind the player channel, by the texture id that creating one answers. */
export interface VideoSurfaces {
  /**
   * Shows the picture in this element, which it fills, until the answered function is called. The element shown to last
   * has it. False: there is no such player.
   */
  show(textureId: number, place: Element): (() => void) | false;
}
