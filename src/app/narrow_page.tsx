import type { ComponentChildren } from "preact";
import { MaxWidthBox, PageAppBar, PageScaffold } from "../ui_kit/index.ts";
import "./narrow_page.css";

interface NarrowPageProps {
  readonly title: string;
  readonly subtitle?: string;
  /** In place of the automatic back button. */
  readonly leading?: ComponentChildren;
  readonly children: ComponentChildren;
}

/** A page of sections below each other, with its bar above them on wide screens too. */
export function NarrowPage({ title, subtitle, leading, children }: NarrowPageProps) {
  const bar = (
    <div class="narrow-page__bar">
      <MaxWidthBox width={760}>
        <PageAppBar title={title} subtitle={subtitle} leading={leading} />
      </MaxWidthBox>
    </div>
  );
  return (
    <PageScaffold scrolls appBar={bar}>
      <MaxWidthBox width={760}>
        <div class="narrow-page">{children}</div>
      </MaxWidthBox>
    </PageScaffold>
  );
}
