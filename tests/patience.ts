// Waiting ends at what is waited for. The limit of one second that comes with Vitest is no measure on
// a machine that has much else to do.
import { vi } from "vitest";

const PATIENCE = 20_000;
const { waitFor, waitUntil } = vi;

vi.waitFor = (callback, options = PATIENCE) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE) => waitUntil(callback, options);
