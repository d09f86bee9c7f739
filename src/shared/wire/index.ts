export * from "./deserializer.ts";
export * from "./kinds.ts";
export * from "./record.ts";
export * from "./serializer.ts";
