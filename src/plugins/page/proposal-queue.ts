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

/** See `PanelHole`: who proposes is often the panel in which the user works. */
export type LendFocus = () => Promise<() => void>;

export function createProposalQueue<Proposal, Decision>({
  lendFocus,
  show,
  reply,
}: {
  lendFocus: LendFocus;
  show(proposal: Proposal): ProposalDialog<Decision> | Promise<ProposalDialog<Decision>>;
  reply(id: string, decision: Decision, proposal: Proposal): Promise<unknown>;
}): ProposalQueue<Proposal> {
  const pending = new Map<string, AbortController>();
  let last = Promise.resolve();

  async function ask(id: string, proposal: Proposal, { signal }: AbortController): Promise<void> {
    try {
      const giveFocusBack = await lendFocus();
      if (signal.aborted) return;
      const { close, result } = await show(proposal);
      if (signal.aborted) close();
      signal.addEventListener("abort", close);
      const decision = await result;
      giveFocusBack();
      await reply(id, decision, proposal);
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
