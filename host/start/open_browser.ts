import { spawn } from "node:child_process";

/** Opens the address in the user's browser. Where that fails, the printed address is there to be used. */
export function openBrowser(address: string): void {
  const [command, ...rest] =
    process.platform === "darwin" ? ["open"] : process.platform === "win32" ? ["explorer.exe"] : ["xdg-open"];
  const hasScreen = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (!hasScreen) return;
  const opener = spawn(command!, [...rest, address], { stdio: "ignore", detached: true });
  opener.on("error", () => {});
  opener.unref();
}
