// The server on the user's own machine that runs the models.

const SERVER = "http://localhost:11434";
/** In characters. More fits into no context that an ordinary machine can hold. */
const MAX_CONTEXT = 90_000;
const MIN_TOKENS = 4096;
const TOKENS_FOR_ANSWER = 2000;

async function listModels() {
  const { status, body } = await VrelkaPlugin.network.fetch(`${SERVER}/api/tags`);
  const { models, error } = readLine(body);
  if (status !== 200 || !Array.isArray(models)) throw new Error(error ?? t("strange"));
  return models.map(({ name }) => String(name)).sort();
}

/**
 * Hands over the answer piece by piece. Completes with "stopped" or "cut" when it didn't come to its
 * end, and raises what the server has against the question.
 */
function streamAnswer(model, conversation, onText) {
  const messages = whatFits(conversation);
  // The server would drop what doesn't fit without a word.
  const options = { num_ctx: tokensFor(messages) };
  return new Promise((resolve, reject) => {
    let rest = "";
    let ending = "cut";
    const take = (line) => {
      if (line.trim() === "") return;
      const { message, done, done_reason: reason, error } = readLine(line);
      if (error) throw new Error(t("refused", { message: error }));
      if (message?.content) onText(message.content);
      if (done) ending = reason === "length" ? "cut" : "";
    };
    const receive = ({ type, text, message, cancelled }) => {
      try {
        const lines = `${rest}${text ?? ""}${type === "end" ? "\n" : ""}`.split("\n");
        rest = lines.pop();
        // A line that was cut off by the user is no fault.
        if (!cancelled) lines.forEach(take);
        if (type === "end") resolve(cancelled ? "stopped" : ending);
        if (type === "error") reject(new Error(message));
      } catch (error) {
        reject(error);
        stopAnswer();
      }
    };
    const request = {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ model, messages, stream: true, options }),
    };
    VrelkaPlugin.network.stream(`${SERVER}/api/chat`, request, receive).catch((error) => {
      if (error.code === "CANCELLED") resolve("stopped");
      else reject(error);
    });
  });
}

/** Also before the server has said a word. */
const stopAnswer = () => VrelkaPlugin.invoke("network.cancelAll").catch(() => {});

/** The last messages, as many as a model can bear in mind. */
function whatFits(conversation) {
  let length = 0;
  const start = conversation.findLastIndex(({ content }) => {
    length += content.length;
    return length > MAX_CONTEXT;
  });
  return conversation.slice(start + 1).map(({ role, content }) => ({ role, content }));
}

/** A power of two: the server loads the model anew whenever it changes. */
function tokensFor(messages) {
  const length = messages.reduce((sum, { content }) => sum + content.length, 0);
  const needed = length / 3 + TOKENS_FOR_ANSWER;
  return Math.max(MIN_TOKENS, 2 ** Math.ceil(Math.log2(needed)));
}

function readLine(text) {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    throw new Error(t("strange"));
  }
}
