/*
 * Shows one speech engine at a time, in one of that engine's modes. Which engine and mode count is
 * kept in the shared engineChoice; from it follow the undo history, the shortcuts, the handler for
 * stored entries and the engine page that is mounted. Page options bring content from elsewhere: a
 * script or a reference recording switches to seed-audio and goes straight into its data. A voice
 * first selects its engine, then waits in state for an effect that sends it on as a window event.
 */
import { useEffect, useRef, useState } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Tabs } from '@/kit/controls/Tabs';
import { usePageOptions } from '../shell/navigation';
import type { SpeechPageProps } from '../shell/pages';
import { useApplyHistoryEntry } from '../shell/useApplyHistoryEntry';
import { type TtsUndoHistory, useSpeechDocument } from '../stores/speechDocument';
import { TtsUndoButtons } from '../undo/TtsUndoButtons';
import { useTtsUndoShortcuts } from '../undo/useTtsUndoShortcuts';
import { CosyVoicePage } from './cosy/CosyVoicePage';
import { cosySpeech } from './cosy/cosySpeech';
import {
  type ApplyHistory,
  chooseEngine,
  type EngineMode,
  engineChoice,
  engineModes,
  modeOf,
  type SpeechEngine,
  speechEngines,
} from './engineChoice';
import styles from './engines.module.css';
import { QwenSpeechPage } from './qwen/QwenSpeechPage';
import { applyToQwen, qwenDocument } from './qwen/qwenSpeech';
import { applyToReferences, referenceDocument } from './reference/referenceDocument';
import { addMedium } from './reference/references';
import { SeedAudioReferencePage } from './reference/SeedAudioReferencePage';
import { clearVoice } from './voiceChoice';

const { 'cosyvoice-v3-flash': flash, 'cosyvoice-v3-plus': plus } = cosySpeech;

/**
 * The Record type demands an entry for each SpeechEngine, so a new engine doesn't compile until it
 * has both a history and a way to take back stored entries.
 */
const engines: Record<SpeechEngine, { history: TtsUndoHistory; apply: ApplyHistory }> = {
  'seed-audio': { history: referenceDocument.history, apply: applyToReferences },
  qwen: { history: qwenDocument.history, apply: applyToQwen },
  'cosyvoice-v3-flash': { history: flash.document.history, apply: flash.applyHistory },
  'cosyvoice-v3-plus': { history: plus.document.history, apply: plus.applyHistory },
};

/** The engine whose voice this is. */
function engineOfVoice(voiceId: string): SpeechEngine {
  // The dash belongs to the match: with "cosyvoice-v3-flash" among the values, the id
  // "cosyvoice-v3-flash-abc" yields that engine. An id with no engine's name in front yields
  // undefined and falls to Qwen below.
  const clone = speechEngines.find(({ value }) => voiceId.startsWith(`${value}-`))?.value;
  return clone ?? 'qwen';
}

function chooseMode(engine: SpeechEngine, mode: EngineMode) {
  // Compared before chooseEngine stores the new mode. Afterwards the two would be equal and the
  // changes below would never happen.
  const isOther = mode !== modeOf(engine);
  chooseEngine(engine, mode);
  // Choosing the current mode again must cost neither the voice nor an undo step.
  if (!isOther) return;
  // Each mode of Qwen has voices of its own.
  if (engine === 'qwen') clearVoice(qwenDocument);
  if (engine === 'seed-audio')
    referenceDocument.step('切换参考类型', () => referenceDocument.change({ mode }));
}

/** "音频生成": the engine of the user's choice, in one of its modes. */
export function AudioGenPage({ page, active }: SpeechPageProps) {
  const root = useRef<HTMLDivElement>(null);
  const { engine, modes } = useSpeechDocument(engineChoice);
  // An engine for which no mode is stored yet starts in the standard one.
  const mode = modes[engine] ?? 'standard';
  const { history } = engines[engine];
  /** A voice that was chosen elsewhere, until the page of its engine listens. */
  const [voiceId, setVoiceId] = useState<string>();

  useTtsUndoShortcuts({ active, rootRef: root, history });
  // The engine may have been chosen a moment ago: its page needn't be there for this.
  useApplyHistoryEntry(active, request => engines[engineChoice.read().engine].apply(request));
  usePageOptions(page, options => {
    if (options.voiceId) {
      chooseEngine(engineOfVoice(options.voiceId), 'standard');
      setVoiceId(options.voiceId);
    }
    const { script } = options;
    // Only undefined means that no script was given; an empty string still replaces the text.
    if (script !== undefined) {
      chooseMode('seed-audio', 'standard');
      referenceDocument.step('载入模板', () => referenceDocument.change({ text: script }));
    }
    if (!options.reference) return;
    const { audioUrl, name } = options.reference;
    chooseMode('seed-audio', 'standard');
    // The id is built from the URL, so the same recording gets the same id each time it is sent
    // here. Nothing waits for the promise.
    void addMedium({ id: `speech-${audioUrl}`, kind: 'audio', name, url: audioUrl });
  });
  // React runs the effects of children before those of their parent, so an engine page mounted in
  // the same render has run its own before the event goes out. Clearing the state first lets the
  // same voice be sent again later, since the id then counts as a change.
  useEffect(() => {
    if (!voiceId) return;
    setVoiceId(undefined);
    sendWindowEvent('tts-apply-voice', { voiceId, handled: false });
  }, [voiceId]);

  const part = { active, mode };
  // The page of the engine left behind is unmounted and loses its local state, while the documents
  // live in modules and keep their content.
  return (
    <div ref={root} className={styles.page}>
      <div className="cx-row cx-wrap">
        <SegmentedControl
          aria-label="引擎"
          size="sm"
          value={engine}
          options={speechEngines}
          onChange={value => chooseEngine(value)}
        />
        <span className={styles.end} />
        <TtsUndoButtons history={history} />
      </div>
      <Tabs value={mode} tabs={engineModes(engine)} onChange={value => chooseMode(engine, value)} />
      {engine === 'seed-audio' && <SeedAudioReferencePage {...part} />}
      {engine === 'qwen' && <QwenSpeechPage {...part} />}
      {engine === 'cosyvoice-v3-flash' && <CosyVoicePage key={engine} {...part} speech={flash} />}
      {engine === 'cosyvoice-v3-plus' && <CosyVoicePage key={engine} {...part} speech={plus} />}
    </div>
  );
}
