import vm from "node:vm";

type Bridge = (message: { action: string; [key: string]: unknown }) => unknown;

/** Runs an engine script with the globals that the application gives it, and nothing else. */
export function runEngineScript(script: string, bridge: Bridge) {
  const context = vm.createContext({
    URL,
    setTimeout,
    clearTimeout,
    console: { log() {}, error() {} },
    async _native_fetch(url: string, options: { method?: string; headers?: Record<string, string> }) {
      const answer = await fetch(url, { method: options.method, headers: options.headers });
      return JSON.stringify({ status: answer.status, body: await answer.text() });
    },
    async _native_bridge(text: string) {
      return JSON.stringify((await bridge(JSON.parse(text))) ?? null);
    },
  });
  vm.runInContext(script, context);
  return async (nameFunc: string, args: object): Promise<unknown> => {
    const text = encodeURIComponent(JSON.stringify({ nameFunc, args }));
    const value = await vm.runInContext(`_MYAPP.requestDataJs(\`${text}\`).then(r => r)`, context);
    // The application sees the value as JSON text.
    return JSON.parse(JSON.stringify(value ?? null));
  };
}
