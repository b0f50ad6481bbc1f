import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { isText } from '@/common/texts';
import { isCreateEngine } from '../../model/engines';
import { longestTitle } from '../../model/labels';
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
export const draftLimits = { prompt: 500, style: 200, title: longestTitle } as const;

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

const isFlag = (value: unknown) => typeof value === 'boolean';
const areTexts = (value: unknown) => isRecord(value) && Object.values(value).every(isText);

const tests: { [Field in keyof SongDraft]?: (value: unknown) => boolean } = {
  model: isCreateEngine,
  prompt: isText,
  style: isText,
  title: isText,
  lyrics: isText,
  instrumental: isFlag,
  mode: isRemixMode,
  keepLyrics: isFlag,
  tempo: isTempoChoice,
  ofReference: areTexts,
};

/** Takes each field that makes sense, and the usual value for the others. */
export function parseStoredDraft(stored: unknown): StoredDraft {
  const { draft, remixSourceId } = isRecord(stored) ? stored : {};
  const fields = isRecord(draft) ? draft : {};
  const kept = Object.entries(tests).filter(([name, isValid]) => isValid(fields[name]));
  return {
    draft: { ...emptyDraft, ...Object.fromEntries(kept.map(([name]) => [name, fields[name]])) },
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
