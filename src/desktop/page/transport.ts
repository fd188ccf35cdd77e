// The page's end of the road to the back end. Only the bridge object uses it.

/** Sends one message to the back end and resolves to its answer. */
export function sendMessage(_text: string): Promise<string> {
  throw new Error("not connected");
}

/** Calls the listener with every text that the back end posts to this page. */
export function onPosted(_listener: (text: string) => void): void {}
