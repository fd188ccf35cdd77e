/*
 * Feeds addresses to the navigation handlers and checks two things: whether the page may go there,
 * and what is passed to the browser. A second test makes the opening fail, once by a throw and
 * once by a rejected promise, and expects both to be reported.
 */
import { expect, test, vi } from "vitest";
import { createNavigationHandlers, getAppDocumentUrl } from "./navigation-security";

const PAGE = getAppDocumentUrl("main-window.html");

test.each([
  [`${PAGE}#note/Haus`, true, undefined],
  [`${PAGE}?a=1`, false, undefined],
  [getAppDocumentUrl("wizard.html"), false, undefined],
  ["https://example.org", false, "https://example.org/"],
  ["http://example.org/ä", false, "http://example.org/%C3%A4"],
  ["https://", false, undefined],
  ["mailto:a@example.org", false, undefined],
  ["file:///etc/passwd", false, undefined],
  ["", false, undefined],
])(
  "a page that asks for %j: stays or moves within itself %s, opened outside %s",
  (target, allow, outside) => {
    const openExternal = vi.fn();
    const handlers = createNavigationHandlers({ documentUrl: PAGE, openExternal });
    expect(handlers.handleWillNavigate(target)).toEqual({ allow });
    expect(openExternal.mock.calls).toEqual(outside ? [[outside]] : []);
    // Comes after the check of the calls, because a web address would be opened once more here.
    expect(handlers.handleWindowOpen(target)).toEqual({ allow: false });
  },
);

test("a failed attempt to open a link is reported, whenever it fails", async () => {
  const onExternalError = vi.fn();
  const failures = [
    () => {
      throw new Error("at once");
    },
    () => Promise.reject(new Error("later")),
  ];
  for (const openExternal of failures) {
    const options = { documentUrl: PAGE, openExternal, onExternalError };
    createNavigationHandlers(options).handleWindowOpen("https://example.org");
  }
  // The rejection is reported only after handleWindowOpen has returned, so the test has to wait
  // for it.
  await vi.waitFor(() => expect(onExternalError).toHaveBeenCalledTimes(2));
});
