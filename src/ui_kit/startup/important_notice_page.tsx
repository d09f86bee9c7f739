/*
 * Shows the notice of the remote configuration in the language in force.
 */
import { engineConfiguration } from "../../content_engine/index.ts";
import { PageAppBar, PageScaffold } from "../layout/page_scaffold.tsx";
import { appStrings } from "../texts/app_localizations.ts";
import "./important_notice_page.css";

export function ImportantNoticePage() {
  // Null without a configuration or a notice: the page then has the fallback title and an empty
  // body.
  const notice = engineConfiguration.value?.remoteConfig.importantNotice ?? null;
  const { languageCode } = appStrings();
  return (
    <PageScaffold appBar={<PageAppBar title={notice?.title[languageCode] || "Aviso importante"} />} scrolls>
      <div class="important-notice">{notice?.content[languageCode]}</div>
    </PageScaffold>
  );
}
