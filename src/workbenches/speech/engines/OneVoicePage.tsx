/*
 * Builds the pages on which a single voice reads the script. An engine page calls useOneVoice,
 * which joins document, run, picker state and shown voice in one object, and passes that object to
 * OneVoicePage for the layout. The engine's own parts, such as the editor and the panel of clones,
 * come in as render functions that get their values and handlers from here. A pick in the window
 * goes out through onPick, so the engine can adapt its settings besides calling the hook's choose.
 */
import { type ReactNode, useMemo, useRef } from 'react';
import { useStore } from 'zustand';
import { resolveVoicePreviewUrl } from '@/console/model/voices/previews';
import { loadMyVoices } from '@/storage/voices/myVoices';
import { plainScript } from '../script/plainScript';
import type { ScriptEditorProps } from '../script/ScriptEditor';
import type { ScriptHandle } from '../script/useScriptEditing';
import { type SpeechRun, useSpeechRun } from '../stores/speechRun';
import {
  VoiceSelectModal,
  type VoiceSelectModalProps,
  type VoiceTab,
} from '../voices/picker/VoiceSelectModal';
import { useMyVoices } from '../voices/useMyVoices';
import { ActionBar } from './ActionBar';
import { TimedSpeechResult } from './result/TimedSpeechResult';
import type { TimedSpeech } from './result/timedSpeech';
import { SpeechConfigPanel, type SpeechConfigPanelProps } from './SpeechConfigPanel';
import { useOpenPart } from './useOpenPart';
import { chooseVoice, clearVoice, type ShownVoiceDocument } from './voiceChoice';

interface OneVoiceEngine extends Pick<VoiceSelectModalProps, 'voices'> {
  active: boolean;
  /** The maker of the voices. */
  model: VoiceSelectModalProps['provider'];
  document: ShownVoiceDocument;
  run: SpeechRun<TimedSpeech>;
  /**
   * Asked for a name when neither the engine's voices nor the user's own contain the id.
   */
  nameUnknown?(voiceId: string): string;
  /** Where the user finds the voices of the page's mode. */
  ownTab?: VoiceTab;
}

/** The voice that speaks on a page, and the window in which the user picks another. */
export function useOneVoice(engine: OneVoiceEngine) {
  const { active, document, run, model, voices, ownTab = 'standard' } = engine;
  // Script hands this ref to the editor, and choose passes its current value to chooseVoice. It is
  // null while no editor is mounted.
  const script = useRef<ScriptHandle>(null);
  const [tab, openTab] = useOpenPart<VoiceTab>(active);
  const { isGenerating } = useSpeechRun(run);
  // Selects the voice alone, so that typing in the script doesn't redraw the page that calls this
  // hook.
  const id = useStore(document.store, ({ voice }) => voice);
  const mine = useMyVoices();
  // Tries the engine's voices, the user's own, then nameUnknown, and ends with the id itself, so
  // there is a name for each id.
  const nameOf = (voiceId: string) =>
    [...voices, ...mine].find(voice => voice.id === voiceId)?.name ??
    engine.nameUnknown?.(voiceId) ??
    voiceId;
  const name = id && nameOf(id);
  // A preview stored with the user's own voice goes before the one worked out from id and
  // provider.
  const previewUrl =
    mine.find(voice => voice.id === id)?.previewUrl ?? resolveVoicePreviewUrl({ id, provider: model });
  // The list stays the same, or every key would draw all chips of the script.
  const picked = useMemo(() => (id ? [{ id, name, previewUrl }] : []), [id, name, previewUrl]);
  // An empty id means that no voice is to speak.
  function choose(voiceId: string) {
    // One that was made just now is missing in the lists above.
    const made = loadMyVoices().find(voice => voice.id === voiceId);
    // The name just read from storage goes first, since nameOf knows only the lists of the last
    // render and might answer with the bare id.
    if (voiceId) chooseVoice(document, script.current, { id: voiceId, name: made?.name ?? nameOf(voiceId) });
    else clearVoice(document);
  }
  // The tab is also the window's open state: setting one opens it, undefined closes it.
  const pick = () => openTab(ownTab);
  return { ...engine, script, tab, openTab, pick, isGenerating, picked, choose };
}

interface ScriptProps {
  page: ReturnType<typeof useOneVoice>;
  max: number;
  /**
   * Gets props already tied to the document; the engine adds what only its own editor needs.
   */
  editor(props: ScriptEditorProps): ReactNode;
  /** Between the script and the actions. */
  children: ReactNode;
  params?: ReactNode;
  onGenerate(): void;
}

/** With every key only this part is drawn anew. */
function Script({ page, max, editor, children, params, onGenerate }: ScriptProps) {
  const { document, isGenerating } = page;
  // The action bar's gaps follow from these two. With both empty its tooltip reads "请输入文本并选择音色";
  // with both filled the joined text is empty and the button works unless speech is being
  // generated.
  const { text, voice } = useStore(document.store);
  return (
    <>
      {editor({
        max,
        ref: page.script,
        value: text,
        disabled: isGenerating,
        activeVoiceId: voice,
        pickedVoices: page.picked,
        onChange: next => document.change({ text: next }),
        onRemoveVoice: () => clearVoice(document),
        // Removing a chip empties the voice only if the chip belongs to the voice now chosen. A
        // chip of another voice leaves the choice alone.
        onChipRemoved: id => id === voice && document.change({ voice: '' }),
        onOpenVoicePicker: page.pick,
      })}
      {children}
      <ActionBar
        {...{ document, text, max, isGenerating, onGenerate }}
        lacks={[plainScript(text).trim() === '' && '输入文本', voice === '' && '选择音色']}
      >
        {params}
      </ActionBar>
    </>
  );
}

interface OneVoicePageProps
  extends ScriptProps,
    Omit<SpeechConfigPanelProps, 'active' | 'voice' | 'onOpenVoicePicker'> {
  /** The user's own voices. */
  clones(tab: { active: boolean; selectedVoice: string; onVoiceSelect(id: string): void }): ReactNode;
  /**
   * Must cope with an empty id, which pickClone passes on as it comes.
   */
  onPick(voiceId: string): void;
}

/** What the pages have in common on which one voice speaks. */
export function OneVoicePage({ clones, onPick, ...props }: OneVoicePageProps) {
  const { run, model, voices, tab, openTab, picked, pick, active } = props.page;
  // The list holds one voice or none, so this is undefined until a voice is chosen.
  const [spoken] = picked;
  const selectedVoice = spoken?.id ?? '';
  const close = () => openTab(undefined);
  // A picked clone closes the window. An empty id, which takes the choice back, leaves it open for
  // another pick.
  function pickClone(id: string) {
    onPick(id);
    if (id) close();
  }
  return (
    <>
      <Script {...props} />
      <TimedSpeechResult run={run} onRetry={props.onGenerate} />
      <SpeechConfigPanel {...props} active={active} voice={spoken} onOpenVoicePicker={pick} />
      {tab && (
        <VoiceSelectModal
          open
          {...{ voices, selectedVoice }}
          provider={model}
          voiceTab={tab}
          onVoiceTabChange={openTab}
          onSelectVoice={onPick}
          onClose={close}
          cloneContent={clones({ active: tab === 'clone', selectedVoice, onVoiceSelect: pickClone })}
        />
      )}
    </>
  );
}
