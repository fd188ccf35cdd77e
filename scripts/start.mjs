// `npm start`: sets up what is missing, builds what has changed and opens the application.
import { setUp } from "./set-up.mjs";

setUp();

if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.error(
    "Kein Bildschirm gefunden: Weder DISPLAY noch WAYLAND_DISPLAY ist gesetzt.\n" +
      "Ohne Bildschirm hilft ein virtueller:\n\n  apt-get install xvfb xauth && xvfb-run -a npm start\n",
  );
  process.exit(1);
}

const { build, isBuilt } = await import("./build.mjs");
if (!(await isBuilt())) await build();

const { startApplication } = await import("../dist/start.js");
await startApplication({ packaged: false });
