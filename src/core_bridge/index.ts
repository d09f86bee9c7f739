export * from "./js_bridge.ts";
export {
  appCoreSignalHandlers,
  askCore,
  attachPlayerSignalHandlers,
  playerHandlersAttached,
  send,
  signalStream,
  startNativeCore,
  stopNativeCore,
} from "./native_core.ts";
export { PendingRequestTable } from "./pending_request_table.ts";
export * from "./persistent_box.ts";
export { SignalTimeoutError } from "./signal_stream.ts";
