export type NativeUtilityCalls = {
  isTelevision: { args: null; result: boolean };
  /** Whether casting goes on without the page. */
  backgroundTaskForCast: { args: null; result: boolean };
};

export type NativeUtilityPageCalls = {
  /** "shortEdges" lets pictures reach under a display's notch. */
  changeDisplayCutout: { args: { modeCutout: "shortEdges" | "default" }; result: null };
};
