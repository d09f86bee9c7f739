/*
 * Shows the push switch, bound to the notification service found in the registry.
 */
import { findOrNull } from "../../../services/registry.ts";
import { pick, SettingsSwitchRow } from "../../../ui_kit/index.ts";

/** Only there when push messages can arrive. */
export function NotificationsRow() {
  const service = findOrNull("notificationService");
  // Covers both a service that was not registered and one that isn't ready for push; either way
  // the settings list simply has no such row.
  if (!service?.pushReady.value) return null;
  return (
    <SettingsSwitchRow
      title={pick("Notificaciones", "Notifications")}
      subtitle={pick(
        "Avisos de estrenos y novedades. Requieren Google Play Services.",
        "News and new releases. Requires Google Play Services.",
      )}
      isOn={service.pushEnabled.value}
      onChange={(isOn) => void service.setPushEnabled(isOn)}
    />
  );
}
