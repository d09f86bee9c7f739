/** Asks the application to do something; rejects when it can't. */
export async function act(name, data) {
  return JSON.parse(await _native_bridge(JSON.stringify({ action: "ActionMsg", name, data })));
}

/** For what the user does not miss when it fails. */
export function actAside(name, data) {
  act(name, data).catch((error) => console.log(`${name}: ${error}`));
}
