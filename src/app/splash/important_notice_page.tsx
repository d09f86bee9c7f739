/*
 * Shows the notice from the remote configuration in the app's language. Without a configuration or
 * a notice the body stays empty, and a missing or empty title gives way to the standard one.
 */
import { engineConfiguration } from "../../content_engine/startup/engine_configuration.ts";
import { appStrings, PageAppBar, PageScaffold, pick } from "../../ui_kit/index.ts";
import "./important_notice_page.css";

export function ImportantNoticePage() {
  const notice = engineConfiguration.value?.remoteConfig.importantNotice ?? null;
  const { languageCode } = appStrings();
  return (
    <PageScaffold
      appBar={<PageAppBar title={notice?.title[languageCode] || pick("Aviso importante", "Important notice")} />}
      scrolls
    >
      <div class="important-notice">{notice?.content[languageCode]}</div>
    </PageScaffold>
  );
}
