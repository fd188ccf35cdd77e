import { userInfo } from "node:os";
import { describe, expect, it, vi } from "vitest";
import { processorTime } from "../../../tests/processor-time";
import { sanitizeText, sanitizeValue } from "./diagnostics-sanitizer";

vi.mock("node:os", async (original) => ({
  ...(await original<typeof import("node:os")>()),
  userInfo: vi.fn(() => ({ username: "annika" })),
}));

const CONTEXT = {
  appPath: "/opt/vrelka",
  projectPath: "/home/eva/Wiki",
  userDataPath: "/home/eva/.config/vrelka-wiki/",
  tempPath: "/tmp",
  homePath: "/home/eva",
};
const sanitize = (text: string, maxLength?: number) => sanitizeText(text, CONTEXT, maxLength);

describe("a text", () => {
  it.each([
    // Paths
    ["at save (/opt/vrelka/dist/main.js:10:5)", "at save (<APP>/dist/main.js:10:5)"],
    ["at save (file:///opt/vrelka/dist/main.js:10:5)", "at save (<APP>/dist/main.js:10:5)"],
    ["open '/home/eva/Wiki/Oma's alte Rezepte.md'", "open '<PROJECT>/<redacted>'"],
    ["open /home/eva/Wiki/Arzt.md, dann", "open <PROJECT>/<redacted>, dann"],
    ["in /home/eva/Wiki/Mein Tagebuch", "in <PROJECT>/<redacted> Tagebuch"],
    ["'/home/eva/Wiki' fehlt", "'<PROJECT>' fehlt"],
    ["/home/eva/Wiki-Backup/Arzt.zip", "<HOME>/<redacted>"],
    ["'/home/eva/Wiki alt/Arzt.md'", "'<PROJECT>/<redacted>'"],
    ["/home/eva/.config/vrelka-wiki/app-state.json", "<APP_DATA>/<redacted>"],
    ["open '/home/evamaria/Mein Brief.md'", "open '<PATH>'"],
    ["\\home\\eva\\Wiki\\Arzt.md", "<PROJECT>/<redacted>"],
    ["copy (/mnt/usb/Arzt.md) D:\\Briefe\\Arzt.md", "copy (<PATH>) <PATH>"],
    ["file://nas/Briefe/Arzt.md", "<URL>"],
    ["vrelka://app/main-window.js:3:1", "vrelka://app/main-window.js:3:1"],
    ["vrelka://app/main-window.html#note/Arzt.md", "vrelka://app/main-window.html#<redacted>"],
    ["vrelka://app/attachments/Arztbrief.png", "vrelka://app/attachments/<redacted>"],
    // Addresses and people
    ["PROPFIND https://eva:geheim@cloud.example/dav failed", "PROPFIND <URL> failed"],
    ["getaddrinfo ENOTFOUND cloud.example", "getaddrinfo ENOTFOUND <URL>"],
    ["connect ECONNREFUSED 192.168.0.12:443", "connect ECONNREFUSED <IP>:443"],
    ["connect ETIMEDOUT 2001:db8::8a2e:370:7334", "connect ETIMEDOUT <IP>"],
    ["listen fe80::1%wlan0, 2001:db8:1:2:3:4:5:6:443", "listen <IP>, <IP>:443"],
    ["std::move at a.ts:10:5", "std::move at a.ts:10:5"],
    ["von eva.meier+wiki@mail.example.org", "von <EMAIL>"],
    ["Profil annika, annikas", "Profil <USER>, annikas"],
    // Credentials
    ["Authorization: Basic ZXZhOmdlaGVpbQ==", "Authorization=<REDACTED> <REDACTED>"],
    ["password = 'mit Leer\\'zeichen', ok", "password=<REDACTED>, ok"],
    [
      '{"password":"geheim","access_token":"abc"}',
      '{"password=<REDACTED>,"access_token=<REDACTED>}',
    ],
    ["API-Key: abc;x", "API-Key=<REDACTED>;x"],
    // Texts of notes
    ["Text: Liebes Tagebuch, heute\nat x.js", "Text=<REDACTED>\nat x.js"],
    ['{"content":"Er sagte \\"nein\\"\\nund ging"}', '{"content=<REDACTED>}'],
    [`Ungültig: "${"Liebes Tagebuch ".repeat(4)}"!`, "Ungültig: <TEXT>!"],
    ["„Befund“ nach „Arzt“ verschoben", "<TEXT> nach <TEXT> verschoben"],
    ["„Oma “Lisi” krank“ fehlt", "<TEXT> fehlt"],
    ["can’t move “Befund”, »Arzt« or «Arzt»", "can’t move <TEXT>, <TEXT> or <TEXT>"],
  ])("%s", (text, expected) => {
    expect(sanitize(text)).toBe(expected);
  });

  it("is cut, and what the cut leaves open stays private", () => {
    expect(sanitize("x".repeat(2500), 2000)).toBe(`${"x".repeat(1982)}\n<gekürzt>`);
    expect(sanitize("x".repeat(2000), 2000)).toHaveLength(2000);
    const diary = "Liebes Tagebuch, ".repeat(500);
    const cut = (text: string) => sanitize(text, 2000);
    expect(cut(`Ungültig: "${diary}"`)).toBe("Ungültig: <TEXT>\n<gekürzt>");
    expect(cut(`Ungültig: „${diary}“`)).toBe("Ungültig: <TEXT>\n<gekürzt>");
    expect(cut(`{"content":"Erstens\n${diary}"}`)).toBe('{"content=<REDACTED>\n<gekürzt>');
    expect(cut(`open '/home/eva/Wiki/${diary}'`)).toBe("open '<PROJECT>/<redacted>'\n<gekürzt>");
    expect(cut("a@b.de ".repeat(285))).toMatch(/<gekürzt>$/);
  });

  it("needs neither known folders nor a login name", () => {
    vi.mocked(userInfo).mockImplementationOnce(() => {
      throw new Error("no such user");
    });
    expect(sanitizeText("annika: /home/eva", { homePath: "/", tempPath: null })).toBe(
      "annika: <PATH>",
    );
    expect(sanitizeText(undefined)).toBe("");
  });

  it("takes no longer for texts that are made to be slow", () => {
    const time = processorTime(() => {
      for (const part of [
        "a",
        "'/a'a",
        '"',
        "'",
        "„",
        "„a“b",
        "“",
        "token",
        "::a",
        "a.",
        "password:'",
        "/home/eva/",
        " ",
      ]) {
        sanitize(part.repeat(12_000 / part.length), 12_000);
      }
    });
    expect(time).toBeLessThan(3000);
  });
});

describe("a value", () => {
  it("keeps its form as far as the limits go", () => {
    const sanitized = sanitizeValue(
      {
        a: { b: { c: { d: { e: 1 } } } },
        list: Array.from({ length: 30 }, (_, index) => index),
        wide: Object.fromEntries(Array.from({ length: 60 }, (_, index) => [`k${index}`, index])),
        nothing: null,
        error: new Error("open '/home/eva/x'"),
      },
      CONTEXT,
    ) as Record<string, never>;
    expect(sanitized.a).toEqual({ b: { c: { d: { e: "<gekürzt>" } } } });
    expect(sanitized.list).toHaveLength(20);
    expect(Object.keys(sanitized.wide as never)).toHaveLength(50);
    expect(sanitized.nothing).toBeNull();
    expect(sanitized.error).toBe("Error: open '<HOME>/<redacted>'");
  });

  it("tells nothing that stands under a private name", () => {
    expect(sanitizeValue({ noteTitle: "Arzt", lastErrorText: 1, userPassword: {}, ok: 1 })).toEqual(
      {
        noteTitle: "<REDACTED>",
        lastErrorText: "<REDACTED>",
        userPassword: "<REDACTED>",
        ok: 1,
      },
    );
  });
});
