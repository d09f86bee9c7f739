/*
 * Hands text and addresses from the application to the browser. Sharing tries the browser's own
 * dialog first and falls back to copying the text, with a file to download if a name was given;
 * the answer tells how it ended. Addresses go to a new tab, unless the wrapper `keepPagesInside`
 * diverts them to a function that shows them in the application.
 */
import type { SharedContent, Sharing } from "../platform/sharing.ts";
import { webAddress } from "../shared/web_address.ts";

export function createSharing(): Sharing {
  return {
    async share(content) {
      if (!navigator.share) return shareByHand(content);
      try {
        await navigator.share({ text: content.text, title: content.title ?? content.subject });
        return "shared";
      } catch (error) {
        // "AbortError" means that the user closed the dialog, so nothing more is done; after
        // another failure the text is still shared by hand.
        return (error as Error).name === "AbortError" ? "dismissed" : shareByHand(content);
      }
    },
    copy,
    async openOutside(address) {
      const url = URL.parse(address);
      if (!url || !["http:", "https:", "mailto:"].includes(url.protocol)) return false;
      if (url.protocol === "mailto:") {
        const link = document.createElement("a");
        link.href = url.href;
        link.click();
        return true;
      }
      // Opened blank and addressed afterwards, so that `opener` is already cleared when the page
      // loads.
      const tab = openBlankTab();
      tab?.location.replace(url.href);
      return tab !== null;
    },
    openTab() {
      // Opened at once and not in `show`: browsers tend to block windows that don't follow
      // directly from a tap, and the address may come later.
      const tab = openBlankTab();
      return {
        show(address) {
          const url = webAddress(address);
          if (url) (tab ?? openBlankTab())?.location.replace(url.href);
          else tab?.close();
        },
        close: () => tab?.close(),
      };
    },
  };
}

/** For a TV: the remote's keys lead nowhere in another window, so web pages are shown inside the application. */
export function keepPagesInside(sharing: Sharing, showPage: (address: string) => void): Sharing {
  const show = (text: string) => {
    const address = webAddress(text);
    if (address) showPage(address.href);
    return address !== null;
  };
  return {
    ...sharing,
    // What `webAddress` rejects goes on to the wrapped object.
    openOutside: async (address) => show(address) || sharing.openOutside(address),
    openTab: () => ({ show, close() {} }),
  };
}

/** What is shown there gets no hold on this page. */
function openBlankTab(): Window | null {
  const tab = window.open("about:blank", "_blank");
  if (tab) tab.opener = null;
  return tab;
}

async function shareByHand({ text, fileName }: SharedContent): Promise<"copied" | "dismissed"> {
  const copied = await copy(text);
  if (fileName !== undefined) offerFile(fileName, text);
  // An offered file counts as "copied" too, even if the clipboard refused the text.
  return copied || fileName !== undefined ? "copied" : "dismissed";
}

function offerFile(name: string, content: string): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(new Blob([content], { type: "text/plain;charset=utf-8" }));
  link.download = name;
  link.click();
  // The address must outlive the click, as the download reads from it afterwards; a minute later
  // the memory is released.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

async function copy(text: string): Promise<boolean> {
  if (!navigator.clipboard) return copySelected(text);
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

/** For pages over http. Only at a tap, and without taking the focus from anything. */
function copySelected(text: string): boolean {
  const element = document.createElement("pre");
  element.textContent = text;
  // Transparent rather than hidden, because text that isn't rendered can't be selected and copied.
  element.style.cssText = "position: fixed; opacity: 0; user-select: text; -webkit-user-select: text";
  document.body.append(element);
  const selection = getSelection();
  selection?.selectAllChildren(element);
  const isCopied = document.execCommand("copy");
  selection?.removeAllRanges();
  element.remove();
  return isCopied;
}
