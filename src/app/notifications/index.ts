export * from "./notification_service.ts";
export * from "./notification_target.ts";
