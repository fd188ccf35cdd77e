// Makes a promise of a platform call that answers through a callback.
import type Gio from "gi://Gio";

export type AsyncCallback = (source: unknown, result: Gio.AsyncResult) => void;

export function waitFor<T>(
  start: (callback: AsyncCallback) => void,
  finish: (result: Gio.AsyncResult) => T,
): Promise<T> {
  return new Promise((resolve, reject) => {
    start((_source, result) => {
      try {
        resolve(finish(result));
      } catch (error) {
        reject(error);
      }
    });
  });
}
