/** For commands to the receiver: their failures reach the session's state, and whoever follows it. */
export function ignoreFailure(command: Promise<void>): void {
  command.catch(() => {});
}
