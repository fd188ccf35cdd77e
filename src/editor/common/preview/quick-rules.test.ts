/*
 * Parses one sample note twice with the same options, before and after the quick rules are loaded,
 * and expects identical output. The import must stay dynamic, because loading that module changes
 * marked's shared rules at once.
 */
import { marked } from "marked";
import { expect, it } from "vitest";

const EVERY_KIND = `Titel
zwei Zeilen
===

Text mit **fett**, \`code\`, <b>HTML</b>, https://example.org und [Verweis][ziel]
und noch eine Zeile
---

[ziel]: https://example.org "Ziel"
# Überschrift
> Zitat
weiter

- Punkt
  1. innen

     Absatz
- [x] erledigt

***

| a | b |
|---|:-:|
| 1 | 2 |

    eingerückt

~~~js
# kein Titel
~~~
<div>
Block
</div>

Ende  
neu`;

it("changes nothing in what the converter makes of a note", async () => {
  const before = marked.parse(EVERY_KIND, { breaks: true });
  await import("./quick-rules");
  expect(marked.parse(EVERY_KIND, { breaks: true })).toBe(before);
});
