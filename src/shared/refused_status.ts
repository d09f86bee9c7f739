/** Whether an origin's answer says that the address or its headers are no longer good, and asks for new ones. */
export function isRefusedStatus(status: number | null | undefined): boolean {
  return status === 401 || status === 403 || status === 410;
}
