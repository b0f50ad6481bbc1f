import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { isText } from '@/common/texts';
import { isCreateEngine } from '../../model/engines';
import type { CreateEngine, RemixMode, TempoChoice } from '../../model/musicWork';
import { isRemixMode } from '../../model/remixRules';
import { isExternalSongId } from '../../model/sources';
import { isTempoChoice } from '../../model/tempoRules';

export type FormPage = 'create' | 'remix';

export const textFields = ['prompt', 'style', 'title', 'lyrics'] as const;
export type TextFieldName = (typeof textFields)[number];

/** The user's entries. Both forms share them, so that changing between the forms loses nothing. */
export interface SongDraft {
  model: CreateEngine;
  prompt: string;
  style: string;
  title: string;
  lyrics: string;
  instrumental: boolean;
  mode: RemixMode;
  keepLyrics: boolean;
  tempo: TempoChoice;
  /** Texts of the reference that nobody has changed. Only the remix form has them, in place of the user's own. */
  ofReference: Partial<Record<TextFieldName, string>>;
  /** The forms don't offer a voice, though the runner knows both fields. */
  keepVoice: false;
  voiceRef: null;
}

/** In characters. */
export const draftLimits = { prompt: 500, style: 200, title: 40 } as const;

const emptyDraft: SongDraft = {
  model: 'minimax-2.6',
  prompt: '',
  style: '',
  title: '',
  lyrics: '',
  instrumental: false,
  mode: 'melody',
  keepLyrics: true,
  tempo: 'orig',
  ofReference: {},
  keepVoice: false,
  voiceRef: null,
};

interface StoredDraft {
  draft: SongDraft;
  /** A song of the library. Any other reference has a draft of its own. */
  remixSourceId: string | null;
}

const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';

/** Takes each field that makes sense, and the usual value for the others. */
export function parseStoredDraft(stored: unknown): StoredDraft {
  const record = isRecord(stored) ? stored : {};
  const fields = isRecord(record.draft) ? record.draft : {};
  function field<Key extends keyof SongDraft>(
    key: Key,
    isValid: (value: unknown) => value is SongDraft[Key],
  ) {
    const value = fields[key];
    return isValid(value) ? value : emptyDraft[key];
  }
  const { remixSourceId } = record;
  const lent = isRecord(fields.ofReference) ? fields.ofReference : {};
  return {
    draft: {
      ...emptyDraft,
      model: field('model', isCreateEngine),
      prompt: field('prompt', isText),
      style: field('style', isText),
      title: field('title', isText),
      lyrics: field('lyrics', isText),
      instrumental: field('instrumental', isFlag),
      mode: field('mode', isRemixMode),
      keepLyrics: field('keepLyrics', isFlag),
      tempo: field('tempo', isTempoChoice),
      ofReference: Object.fromEntries(
        textFields.flatMap(name => (isText(lent[name]) ? [[name, lent[name]]] : [])),
      ),
    },
    remixSourceId:
      isText(remixSourceId) && remixSourceId && !isExternalSongId(remixSourceId) ? remixSourceId : null,
  };
}

export const readStoredDraft = (): StoredDraft =>
  parseStoredDraft(readJsonSetting(settingsKeys.musicDraft, isRecord, {}));

export function storeDraft(change: Partial<StoredDraft>): void {
  writeJsonSetting(settingsKeys.musicDraft, parseStoredDraft({ ...readStoredDraft(), ...change }));
}

/** The draft as a form shows and orders it. */
export const shownDraft = (draft: SongDraft, page: FormPage): SongDraft =>
  page === 'remix' ? { ...draft, ...draft.ofReference } : draft;

/** The draft after a change in a form: what the user writes over a text of the reference is his own. */
export function changedDraft(draft: SongDraft, change: Partial<SongDraft>, page: FormPage): SongDraft {
  const changed = { ...draft, ...change };
  if (page === 'create') return changed;
  const kept = Object.entries(draft.ofReference).filter(([name]) => !(name in change));
  return { ...changed, ofReference: Object.fromEntries(kept) };
}
