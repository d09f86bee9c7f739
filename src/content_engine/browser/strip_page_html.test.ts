/*
 * Checks what is cut from a page's HTML and that unclosed elements survive.
 */
import { expect, test } from "vitest";
import { stripPageHtml } from "./strip_page_html.ts";

test("styles, drawings and, when asked for, scripts are left out; elements without an end stay", () => {
  const page = "<p>a</p><style>b{}</style><svg><g/></svg><script>1<2</script><script src=x></script>c";
  expect(stripPageHtml(page, false)).toBe("<p>a</p><script>1<2</script><script src=x></script>c");
  // A million openings without an end: searching to the end of the text for each would take
  // quadratic time.
  const endless = "<style>".repeat(1_000_000);
  expect(stripPageHtml(page + endless, true) === `<p>a</p>c${endless}`).toBe(true);
});
