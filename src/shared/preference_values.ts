/** A value of the preference store with its kind, which JSON alone would lose: 1.0 and 1 are one number there. */
export type StoredPreference =
  | { readonly kind: "bool"; readonly value: boolean }
  | { readonly kind: "int" | "double"; readonly value: number }
  | { readonly kind: "text"; readonly value: string }
  | { readonly kind: "textList"; readonly value: readonly string[] };
export type PreferenceKind = StoredPreference["kind"];

const fits: Record<PreferenceKind, (value: unknown) => boolean> = {
  bool: (value) => typeof value === "boolean",
  int: Number.isSafeInteger,
  double: Number.isFinite,
  text: (value) => typeof value === "string",
  textList: (value) => Array.isArray(value) && value.every((entry) => typeof entry === "string"),
};

/** Null for anything that is no stored value. */
export function readStoredPreference(data: unknown): StoredPreference | null {
  const { kind, value } = (data ?? {}) as { kind?: unknown; value?: unknown };
  if (typeof kind !== "string" || !Object.hasOwn(fits, kind)) return null;
  return fits[kind as PreferenceKind](value) ? ({ kind, value } as StoredPreference) : null;
}
