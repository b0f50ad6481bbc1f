import { useDraft } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';

interface ToolRules<Params> {
  nodeId: string;
  tool: string;
  defaults: Params;
  /** Builds the prompt that is used until the user writes his own. */
  buildPrompt(params: Params): string;
}

interface Draft<Params> {
  params: Params;
  /** The prompt, only if the user has typed one. */
  prompt?: string;
}

/** A tool's settings and its prompt, as they were when it was last open on the node. */
export function useToolDraft<Params extends object>({
  nodeId,
  tool,
  defaults,
  buildPrompt,
}: ToolRules<Params>) {
  const place = `${tool}/${currentProject()?.id}/${nodeId}`;
  const [draft, change] = useDraft<Draft<Params>>(place, { params: defaults });
  const params = { ...defaults, ...draft.params };
  return {
    params,
    prompt: draft.prompt ?? buildPrompt(params),
    isCustomPrompt: draft.prompt !== undefined,
    setParams: (patch: Partial<Params>) => change({ ...draft, params: { ...params, ...patch } }),
    setPrompt: (prompt: string) => change({ ...draft, prompt }),
    /** Returns to the tool's own prompt. */
    resetPrompt: () => change({ params }),
    /** Resets the settings too. */
    reset: (params: Params = defaults) => change({ params }),
  };
}

/** What the user asks of a model, whatever the tool's settings are. */
export type PromptDraft = Pick<
  ReturnType<typeof useToolDraft>,
  'prompt' | 'isCustomPrompt' | 'setPrompt' | 'resetPrompt'
>;
