import { useDraft } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';

interface ToolRules<Params> {
  nodeId: string;
  tool: string;
  defaults: Params;
  /** Used until the user writes one. */
  buildPrompt(params: Params): string;
}

interface Draft<Params> {
  params: Params;
  /** Only one that the user has typed. */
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
    /** The prompt is the tool's own again. */
    reset: (params: Params = defaults) => change({ params }),
  };
}
