import { LruMap } from '@/common/lruMap';
import { currentProject } from '@/projects/open/openProject';

/** What is typed in the script step and not saved yet. */
export interface ScriptDraft {
  text: string;
  title: string;
  link: string;
}

interface Kept {
  /** The script that was there when it was typed: another one replaces the draft. */
  saved: unknown;
  draft: ScriptDraft;
}

const kept = new LruMap<string, Kept>(50);
const keyOf = (nodeId: string) => `${currentProject()?.id}/${nodeId}`;

/** Drafts outlive a look at another step and a closed workbench. */
export const scriptDrafts = {
  get(nodeId: string, saved: unknown): ScriptDraft | undefined {
    const entry = kept.get(keyOf(nodeId));
    return entry && entry.saved === saved ? entry.draft : undefined;
  },
  set: (nodeId: string, saved: unknown, draft: ScriptDraft): void =>
    void kept.set(keyOf(nodeId), { saved, draft }),
};
