import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import { capsuleText, expandCapsules } from '@/canvas/model/mentions/capsules';
import { firstCharacters } from '@/common/characters';
import { insertIntoPrompt } from '@/console/fill';
import {
  loadFreeWorkStatuses,
  resubmitPresetToPlaza,
  sharePresetToPlaza,
} from '@/console/options/custom/share';
import type { PlazaFavorite, PlazaWork } from '@/console/options/plaza';
import { useConsole } from '@/console/store';
import { marketplaceCapsulePrefix } from '@/generation/prompt/templateIds';
import { type PromptEntry, promptLibraryManager } from '@/storage/library/promptLibrary';
import { marketChanges } from '../changes';
import { plazaClient } from '../publish/plazaClient';

const follow = (listener: () => void) => promptLibraryManager.subscribe(listener);

/** The user's own prompts, newest first. */
export const useOwnPrompts = (): readonly PromptEntry[] =>
  useSyncExternalStore(follow, promptLibraryManager.list).toReversed();

export const displayTitle = ({ title, body }: Pick<PromptEntry, 'title' | 'body'>): string =>
  title.trim() || firstCharacters(body.trim(), 20) || '未命名提示词';

/** Whether the user has written a prompt himself, and not given it away yet. */
export const isShareable = ({ body, sharedTemplateId, sourceTemplateId }: PromptEntry): boolean =>
  !sharedTemplateId && !sourceTemplateId && body.trim() !== '';

interface InsertedPrompt {
  id: string;
  title: string;
  body: string;
  /** The plaza work that it is: its author has a share in what is made with it. */
  templateId?: string | null;
}

/** As one chip, or written out. */
export function insertPrompt({ id, title, body, templateId }: InsertedPrompt, isFull: boolean): void {
  if (!isFull) {
    const capsuleId = templateId ? marketplaceCapsulePrefix + templateId : id;
    insertIntoPrompt(capsuleText({ id: capsuleId, title, body }));
    return;
  }
  insertIntoPrompt(expandCapsules(body));
  if (!templateId) return;
  const { reusedTemplateIds = [] } = useConsole.getState();
  useConsole.setState({ reusedTemplateIds: [...new Set([...reusedTemplateIds, templateId])] });
}

export const insertFavorite = ({ id, title, prompt, template_id }: PlazaFavorite, isFull: boolean) =>
  insertPrompt({ id, title, body: prompt ?? '', templateId: template_id }, isFull);

/** Hands a prompt in, or a shared one in again. Fails with a text for the user. */
export async function sharePrompt(
  { id, body, sharedTemplateId }: PromptEntry,
  texts: { title: string; intro: string },
): Promise<PlazaWork> {
  const preset = { id, name: texts.title, description: texts.intro, prompt: body };
  if (sharedTemplateId) return resubmitPresetToPlaza(preset, 'library', sharedTemplateId, plazaClient);
  const work = await sharePresetToPlaza(preset, 'library', plazaClient);
  promptLibraryManager.markShared(id, work.id);
  return work;
}

/** How the reviews of the user's shared prompts stand. What can't be read stays unconfirmed. */
export function useShareStatuses(isEnabled: boolean) {
  const [works, setWorks] = useState<readonly PlazaWork[]>();
  const reload = useCallback(() => {
    if (isEnabled) loadFreeWorkStatuses(plazaClient).then(setWorks, () => {});
  }, [isEnabled]);
  useEffect(reload, [reload]);
  useEffect(
    () =>
      marketChanges.add(() => {
        // A prompt that was just shared isn't in the old list, and would pass for deleted.
        setWorks(undefined);
        reload();
      }),
    [reload],
  );
  return { works, reload };
}
