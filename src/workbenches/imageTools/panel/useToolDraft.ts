import { useState } from 'react';
import { keepDraft, readDraft } from './toolMemory';

interface ToolRules<Params> {
  nodeId: string;
  tool: string;
  defaults: Params;
  /** Used until the user writes one. */
  buildPrompt(params: Params): string;
}

/** A tool's settings and its prompt, as they were when it was last open on the node. */
export function useToolDraft<Params extends object>({
  nodeId,
  tool,
  defaults,
  buildPrompt,
}: ToolRules<Params>) {
  const [draft, setDraft] = useState(() => readDraft<Params>(nodeId, tool) ?? { params: defaults });
  function change(next: typeof draft) {
    setDraft(next);
    keepDraft(nodeId, tool, next);
  }
  return {
    params: draft.params,
    prompt: draft.prompt ?? buildPrompt(draft.params),
    isCustomPrompt: draft.prompt !== undefined,
    setParams: (patch: Partial<Params>) => change({ ...draft, params: { ...draft.params, ...patch } }),
    setPrompt: (prompt: string) => change({ ...draft, prompt }),
    /** The prompt is the tool's own again. */
    reset: (params: Params = defaults) => change({ params }),
  };
}

export type ToolDraft<Params extends object> = ReturnType<typeof useToolDraft<Params>>;
