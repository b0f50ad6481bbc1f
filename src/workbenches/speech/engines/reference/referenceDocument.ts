/*
 * Keeps what the user has set for speech made from references, and turns it into an order or fills
 * it from the history. On the way out, `referenceInput` picks the references that fit the mode and
 * puts their names into the text, and `generateFromReferences` starts the run with that. On the
 * way back, `applyToReferences` builds a change from an entry and leaves the rest to `bringBack`.
 * The mode stands both here and in the engine choice: a subscription carries it from the document
 * to the choice, and orders read it from the choice.
 */
import { recordsIn } from '@/common/isRecord';
import { filledText } from '@/common/texts';
import { normalizeSeedAudioFormat, seedAudioDefaults } from '@/models/speech/seedAudioFormats';
import { plainScript } from '../../script/plainScript';
import { createSpeechDocument, storedFields } from '../../stores/speechDocument';
import { createSpeechRun } from '../../stores/speechRun';
import { type ApplyHistory, chooseEngine, type EngineMode, modeOf } from '../engineChoice';
import { speechOrder } from '../keepSpeech';
import { bringBack, type TimedSpeech } from '../result/timedSpeech';
import { generateSeedSpeech } from '../seed/generateSeedSpeech';
import type { ReferenceItem, SeedAudioSettings, SeedGenerationInput } from '../seed/records';
import { mentionMapOf } from './mentions';

export interface ReferenceDoc extends SeedAudioSettings {
  /** The kind of references: undo brings it back with them. */
  mode: EngineMode;
  text: string;
  /** Voices and sounds, and one picture: `referencesOf` tells which of them go together. */
  refItems: readonly ReferenceItem[];
}

/** A picture goes with no other reference. What the other mode takes waits there. */
export const referencesOf = (items: readonly ReferenceItem[], mode: EngineMode): ReferenceItem[] =>
  items.filter(({ kind }) => (kind === 'image') === (mode === 'image-ref'));

export const usualSettings: SeedAudioSettings = {
  format: seedAudioDefaults.format,
  sampleRate: seedAudioDefaults.sampleRate,
  speechRate: 0,
  loudnessRate: 0,
  pitchRate: 0,
  enableSubtitle: false,
};

/**
 * Format, sample rate and subtitles share this one group, while each of the three rates has its
 * own.
 */
const settings = { group: 'settings', label: '调整参数' };

export const referenceDocument = createSpeechDocument<ReferenceDoc>({
  page: 'audio-gen',
  name: 'reference',
  initial: () => ({ ...usualSettings, mode: 'standard', text: '', refItems: [] }),
  fields: {
    mode: { group: 'mode', label: '切换参考类型', lock: true },
    refItems: { group: 'refs', label: '增删参考素材' },
    text: { group: 'text', label: '编辑提示词' },
    format: settings,
    sampleRate: settings,
    speechRate: { group: 'speech', label: '调语速' },
    loudnessRate: { group: 'loudness', label: '调音量' },
    pitchRate: { group: 'pitch', label: '调语调' },
    enableSubtitle: settings,
  },
});

// A mode that changes in the document, by undo for instance, has to reach the engine choice too,
// since `referenceInput` asks `modeOf`. The comparison spares the choice a call when both agree
// already.
referenceDocument.store.subscribe(({ mode }) => {
  if (mode !== modeOf('seed-audio')) chooseEngine('seed-audio', mode);
});

export const referenceRun = createSpeechRun<TimedSpeech>('seed-reference', speechOrder);

/**
 * `sound` still carries the document's own `mode`, so the `mode` of the choice must come after the
 * spread to win.
 */
export function referenceInput({ text, refItems, ...sound }: ReferenceDoc): SeedGenerationInput {
  const mode = modeOf('seed-audio');
  const sent = referencesOf(refItems, mode);
  const plain = plainScript(text, mentionMapOf(sent));
  return {
    ...sound,
    page: 'audio-gen',
    mode,
    refItems: sent,
    text: plain,
    // `script` keeps the marks of its chips, so that the page can show them again.
    historyExtra: { bodyText: plain, script: text },
  };
}

export const generateFromReferences = () =>
  generateSeedSpeech(referenceRun, referenceInput(referenceDocument.read()));

/** The references of an entry; older ones name a voice and addresses only. */
function readReferences(config: Readonly<Record<string, unknown>>): ReferenceItem[] {
  const kind = config.subMode === 'image-ref' ? 'image' : 'audio';
  const stored = recordsIn(config.refItems);
  // The voice comes before the other references, so it takes the first place in the numbering.
  // These are read only when the entry has no `refItems`.
  const old = [
    ...(config.voiceId && kind === 'audio' ? [{ kind: 'voice', speaker: config.voiceId }] : []),
    ...recordsIn(config.refs),
  ];
  // `at` is the place in the stored list, and keeps made-up ids apart: a voice `a` without an id
  // in first place becomes `hist-v-0-a`.
  return (stored.length > 0 ? stored : old).flatMap((item: Record<string, unknown>, at): ReferenceItem[] => {
    const [speaker, url] = [filledText(item.speaker), filledText(item.url)];
    // The chips of the script name their reference by its id.
    const id = filledText(item.id);
    // A speaker alone makes the item a voice, whatever kind was stored.
    if (speaker) {
      return [
        {
          id: id ?? `hist-v-${at}-${speaker}`,
          kind: 'voice',
          speaker,
          name: filledText(item.name) ?? speaker,
        },
      ];
    }
    // With neither a speaker nor an address there is nothing to take after, so the item is
    // dropped.
    if (!url) return [];
    const name = filledText(item.name) ?? `参考素材${at + 1}`;
    return [{ id: id ?? `hist-${at}-${url}`, kind, name, url, ...(kind === 'audio' && { previewUrl: url }) }];
  });
}

const page = { document: referenceDocument, run: referenceRun, generate: generateFromReferences };

export const applyToReferences: ApplyHistory = request => {
  const { config, text } = request;
  // The script is preferred to the text, because only it has the marks from which the chips are
  // shown. If neither is a string, the document keeps its text.
  const script = config?.script ?? text;
  // References of the entry's own kind are replaced, and those of the other kind stay: an
  // `image-ref` entry swaps the picture but leaves voices and sounds waiting. An entry without a
  // config changes the text only.
  return bringBack(request, page, ({ refItems }) => ({
    ...(config && {
      ...storedFields(usualSettings, config),
      mode: modeOf('seed-audio'),
      format: normalizeSeedAudioFormat(config.format),
      enableSubtitle: config.enableSubtitle === true,
      refItems: [
        ...referencesOf(refItems, config.subMode === 'image-ref' ? 'standard' : 'image-ref'),
        ...readReferences(config),
      ],
    }),
    ...(typeof script === 'string' && { text: script }),
  }));
};
