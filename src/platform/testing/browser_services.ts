/*
 * Builds in-memory versions of the services that need a browser, and one record through which a
 * test watches and steers them. Calls by the application are written into the record; in the other
 * direction the record's methods reach the listeners that the application has registered. All of
 * this state lives in the closure of one `createBrowserServices` call, so two calls share nothing.
 */
import { unpackSubtitleFile } from "../../shared/subtitles/files/unpack_subtitles.ts";
import type {
  BackgroundWork,
  Lifecycle,
  LifecycleState,
  LocalNotifications,
  PermissionAnswer,
  Permissions,
  Platform,
  PushMessage,
  PushMessaging,
  SharedContent,
  Sharing,
  WindowControls,
} from "../index.ts";

/** What the application did with the browser, and the means to play the user's part. */
export interface BrowserRecord {
  readonly shared: SharedContent[];
  readonly copied: string[];
  /** Addresses opened outside or in a tab. */
  readonly opened: string[];
  /**
   * Taken from the parameter of `show`, so the two types can't drift apart.
   */
  readonly notifications: Parameters<LocalNotifications["show"]>[0][];
  readonly topics: Set<string>;
  readonly exits: number[];
  /**
   * `heldFrames` counts the holds not yet released, not the calls made.
   */
  readonly window: { fullscreen: boolean; orientation: string; wakelock: boolean; heldFrames: number };
  /**
   * A test may change it at any time: `query` and `request` answer it as it stands, while push
   * messaging takes only "granted" as a yes, so "limited" is refused there.
   */
  permission: PermissionAnswer;
  setLifecycle(state: LifecycleState): void;
  tapNotification(payload: string): void;
  pushMessage(message: PushMessage): void;
}

type BrowserServices = Pick<
  Platform,
  | "lifecycle"
  | "window"
  | "videoSurfaces"
  | "playerViews"
  | "background"
  | "sharing"
  | "permissions"
  | "localNotifications"
  | "push"
>;

/** Stands in for the services that only a browser has. */
export function createBrowserServices(): { services: BrowserServices; record: BrowserRecord } {
  const stateListeners = new Set<(state: LifecycleState) => void>();
  const pushListeners = new Set<(message: PushMessage) => void>();
  let state: LifecycleState = "resumed";
  let exitHandler: (() => Promise<"exit" | "cancel">) | null = null;
  let onTap: (payload: string) => void = () => {};
  let brightness = 1;

  const record: BrowserRecord = {
    shared: [],
    copied: [],
    opened: [],
    notifications: [],
    topics: new Set(),
    exits: [],
    window: { fullscreen: false, orientation: "all", wakelock: false, heldFrames: 0 },
    permission: "granted",
    setLifecycle(next) {
      // Set before anyone is told, so a listener that reads `lifecycle.state` finds the new one.
      state = next;
      for (const listener of stateListeners) listener(next);
    },
    // Looks up `onTap` at the moment of the tap, so it reaches the listener that `initialise`
    // stored last; before that a tap does nothing.
    tapNotification: (payload) => onTap(payload),
    pushMessage: (message) => pushListeners.forEach((listener) => void listener(message)),
  };

  const lifecycle: Lifecycle = {
    get state() {
      return state;
    },
    onChange: (listener) => addTo(stateListeners, listener),
    onExitRequest(handler) {
      exitHandler = handler;
      return () => {
        // Only the handler still in place is taken away. If A was replaced by B, the function
        // answered for A leaves B alone.
        if (exitHandler === handler) exitHandler = null;
      };
    },
    async requestExit() {
      // Without a handler this is undefined, which counts as consent; only "cancel" stops the
      // exit.
      if ((await exitHandler?.()) === "cancel") return false;
      lifecycle.exit(0);
      return true;
    },
    exit: (status) => void record.exits.push(status),
  };
  const window: WindowControls = {
    async setFullscreen(on) {
      record.window.fullscreen = on;
      return true;
    },
    async setOrientation(orientation) {
      record.window.orientation = orientation;
    },
    async setWakelock(on) {
      record.window.wakelock = on;
    },
    setBrightness(value) {
      // Null becomes 1, but 0 stays 0.
      brightness = value ?? 1;
    },
    get brightness() {
      return brightness;
    },
    onFrameTimings: () => () => {},
    holdFirstFrame() {
      record.window.heldFrames++;
      let held = true;
      return () => {
        // Releasing the same hold twice counts once: after two holds, calling the first release
        // twice leaves 1.
        if (held) record.window.heldFrames--;
        held = false;
      };
    },
  };
  const sharing: Sharing = {
    async share(content) {
      record.shared.push(content);
      return "shared";
    },
    async copy(text) {
      record.copied.push(text);
      return true;
    },
    async openOutside(address) {
      // Checked before recording, so a refused address leaves no trace in `opened`. "HTTPS:"
      // passes, "ftp:" does not.
      if (!/^(https?|mailto):/i.test(address)) return false;
      record.opened.push(address);
      return true;
    },
    // The address is recorded only at `show`; a tab that is closed without one adds nothing.
    openTab: () => ({ show: (address) => void record.opened.push(address), close() {} }),
  };
  const permissions: Permissions = {
    query: async () => record.permission,
    request: async () => record.permission,
    openSettings: async () => {},
  };
  const localNotifications: LocalNotifications = {
    async initialise(_icon, listener) {
      onTap = listener;
    },
    createChannel: async () => {},
    async show(notification) {
      record.notifications.push(notification);
    },
    launchedBy: async () => null,
  };
  const push: PushMessaging = {
    initialise: async () => {},
    requestPermission: async () => record.permission === "granted",
    subscribe: async (topic) => void record.topics.add(topic),
    unsubscribe: async (topic) => void record.topics.delete(topic),
    onForegroundMessage: (listener) => addTo(pushListeners, listener),
    onOpened: () => () => {},
    launchedBy: async () => null,
  };
  const videoSurfaces = { show: () => () => {} };
  let lastView = 0;
  // Ids count up from 1 and are not used again.
  const playerViews = { create: () => ++lastView };
  const background: BackgroundWork = { unpackSubtitles: async (...file) => unpackSubtitleFile(...file) };
  return {
    services: {
      lifecycle,
      window,
      videoSurfaces,
      playerViews,
      background,
      sharing,
      permissions,
      localNotifications,
      push,
    },
    record,
  };
}

/**
 * The set holds a listener once even if it is added twice, and either answered function then
 * removes it.
 */
function addTo<T>(set: Set<T>, entry: T): () => void {
  set.add(entry);
  return () => void set.delete(entry);
}
