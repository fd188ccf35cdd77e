/*
 * Checks that the lock screen hides the wiki, keeps what was written and holds back the keys meant
 * for the page behind it. Each test gets a session and an application of its own, sets a password
 * and reloads, so that it begins at the lock screen; afterwards the application stops before the
 * session whose environment it uses. Keys take two ways, through the driver or through the
 * session, and the second is used for shortcuts and for pasting.
 */
import { Key } from "selenium-webdriver";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";
import { type Session, startSession } from "./session";

const ROSES = "Haus/Garten/Rosen.md";

let session: Session;
let application: Application;

beforeEach(async () => {
  session = await startSession();
  application = await startApplication({
    notes: { [ROSES]: "# Rosen\n" },
    config: {
      editor: { autoSave: 0 },
      categoryStartupBehavior: "allOpen",
      searchHistory: ["Frühjahr"],
    },
    environment: session.environment,
  });
  const { driver, find } = application;
  await find(".nav-top");
  // A password beyond ASCII also tests that typing and pasting deliver the same character.
  await driver.executeScript("return vrelkaAPI.settings.setAppLockPassword({ newPassword: 'ß' })");
  await driver.navigate().refresh();
  await focusIsIn("#lockScreenPassword");
});
afterEach(async () => {
  await application.stop();
  session.stop();
});

/**
 * Looks the application up at each call, because beforeEach puts a new one into the variable for
 * every test.
 */
const type: Application["press"] = (...keys) => application.press(...keys);
const enter = (password: string) => type(password, Key.ENTER);
/**
 * The selector ends up between double quotes in the script, so it must not contain any itself.
 */
const isThere = (selector: string) =>
  application.driver.executeScript<boolean>(`return !!document.querySelector("${selector}")`);
const focusIsIn = (selector: string) =>
  application.wait(() => isThere(`${selector}:focus`), `${selector} has the focus`);

test("a locked wiki opens for its password alone, after a pause that is counted down", async () => {
  const { driver, click, find, wait } = application;
  // The back end is locked by now, as it is when the application starts.
  await driver.navigate().refresh();
  await focusIsIn("#lockScreenPassword");
  // The search history in the config holds this word, so finding it in the answer would mean that
  // a locked back end gives away the wiki's data.
  const project = await driver.executeScript("return vrelkaAPI.getCurrentProject()");
  expect(JSON.stringify(project)).not.toContain("Frühjahr");
  const unlock = await find("#lockScreenUnlock");
  // The countdown changes the label by itself, and a poll could miss its last second. The observer
  // notes each change, so the labels can be checked afterwards.
  await driver.executeScript(`
    window.labels = [];
    const note = () => labels.push(lockScreenUnlock.textContent);
    new MutationObserver(note).observe(lockScreenUnlock, { childList: true });`);
  // Each round waits until the field is empty and an error is shown, then until the button is
  // enabled. Otherwise the next password could fall into the pause.
  for (let attempt = 1; attempt <= 5; attempt += 1) {
    await enter("x");
    await wait(
      () => driver.executeScript("return !lockScreenPassword.value && lockScreenError.textContent"),
      "the password is refused",
    );
    await wait(() => unlock.isEnabled(), "another one is accepted");
  }
  expect(await driver.executeScript("return labels")).toContain("Entsperren in 1 s");
  expect(await isThere(".nav-top")).toBe(false);
  // The title takes no text, so the paste that follows has to reach the password field although
  // something else was clicked last.
  await click("#lockScreenTitle");
  await driver.executeScript("return vrelkaAPI.clipboard.writeText('ß')");
  session.press("ctrl+v", "Return");
  await find(".nav-top");
  await click("#navSearch");
  expect(await (await find(".search-history-item")).getProperty("textContent")).toBe("Frühjahr");
});

test("locking keeps and saves what was just written, and leaves only the window to use", async () => {
  const { driver, click, find, wait } = application;
  await enter("ß");
  await click(`.nav-link[data-relpath="${ROSES}"]`);
  await focusIsIn(".cm-content");
  await type("Im Mai");
  await click("#btnLockWiki");
  await focusIsIn("#lockScreenPassword");
  // The test never asks for saving, so it is the locking that must bring the text to the file.
  await wait(() => readNoteFile(application, ROSES).includes("Im Mai"), "the text is saved");

  // A dialog or menu opened by a shortcut would add a child to the body, and going to another note
  // would change the hash.
  const look = () => driver.executeScript("return [document.body.children.length, location.hash]");
  const before = await look();
  // The question mark comes last on purpose: once the field holds it and nothing else, the
  // shortcuts before it have been dealt with.
  session.press("ctrl+shift+p", "ctrl+n", "ctrl+f", "alt+Left", "question");
  await wait(
    () => driver.executeScript("return lockScreenPassword.value === '?'"),
    "the keys have arrived",
  );
  await type(Key.BACK_SPACE);
  // Clicks made by a script reach these buttons even where the lock screen covers them.
  await driver.executeScript("for (const id of ['btnSync', 'btnLockWiki']) window[id].click()");
  await click("#btnWinClose");
  await focusIsIn(".close-dialog [value=quit]");
  session.press("Escape");
  await focusIsIn("#lockScreenPassword");
  expect(await look()).toEqual(before);

  await enter("ß");
  await focusIsIn(".cm-content");
  // There is no click before this either, so the words continue the old ones only if the cursor
  // has stayed in its place.
  await type(" schneiden");
  expect(await (await find(".cm-content")).getText()).toContain("Im Mai schneiden");
});

test("settings that the page has asked for while it was locked are whole again afterwards", async () => {
  const { driver, click, wait } = application;
  await enter("ß");
  await click("#btnLockWiki");
  await focusIsIn("#lockScreenPassword");
  // As when the changes of a plugin come to their end meanwhile.
  const payload = { planId: "", applied: 1, failed: [], changed: [], canUndo: false };
  await driver.executeScript(
    "document.dispatchEvent(new CustomEvent('vrelka-relay-posted', { detail: arguments[0] }))",
    JSON.stringify({ event: "plugins:planApplied", payload }),
  );
  // Unlocking before the page has handled the event would test nothing, so the notice must be
  // there first.
  await wait(() => isThere(".update-toast"), "the page has heard of them");
  await enter("ß");
  // Leaves the field and clicks it again at each poll, so that each look is at suggestions asked
  // for anew.
  const isOffered = async () => {
    await driver.executeScript("navSearch.blur()");
    await click("#navSearch");
    return isThere(".search-history-item");
  };
  await wait(isOffered, "the search offers what was sought before");
});
