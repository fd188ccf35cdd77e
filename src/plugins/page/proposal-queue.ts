// What plugins propose waits in line for the user: one dialog at a time, and none for a proposal that
// has expired meanwhile.

export interface ProposalDialog<Decision> {
  /** Ends it without an approval. */
  close(): void;
  result: Promise<Decision>;
}

export interface ProposalQueue<Proposal> {
  add(id: string, proposal: Proposal): void;
  withdraw(id: string): void;
}

export function createProposalQueue<Proposal, Decision>({
  show,
  reply,
}: {
  show(proposal: Proposal): ProposalDialog<Decision>;
  reply(id: string, decision: Decision): Promise<unknown>;
}): ProposalQueue<Proposal> {
  const pending = new Map<string, AbortController>();
  let last = Promise.resolve();

  async function ask(id: string, proposal: Proposal, { signal }: AbortController): Promise<void> {
    try {
      if (signal.aborted) return;
      const { close, result } = show(proposal);
      signal.addEventListener("abort", close);
      await reply(id, await result);
    } catch (error) {
      console.error("Vorschlag eines Plugins blieb ohne Antwort:", error);
    } finally {
      pending.delete(id);
    }
  }

  return {
    add(id, proposal) {
      const withdrawal = new AbortController();
      pending.set(id, withdrawal);
      last = last.then(() => ask(id, proposal, withdrawal));
    },
    withdraw(id) {
      pending.get(id)?.abort();
    },
  };
}
