import { useRef } from 'react';
import { takesInstructions } from '@/models/speech/qwenVoices';
import { loadMyVoices } from '@/storage/voices/myVoices';
import { ScriptEditor } from '../../script/ScriptEditor';
import type { ScriptHandle } from '../../script/useScriptEditing';
import { useSpeechSettings } from '../../stores/speechDocument';
import { useSpeechRun } from '../../stores/speechRun';
import { QwenVoiceClonePanel } from '../../voices/clone/QwenVoiceClonePanel';
import { DashScopeKeyBanner } from '../../voices/DashScopeKeyBanner';
import { QwenVoiceDesignPanel } from '../../voices/design/QwenVoiceDesignPanel';
import { voiceLanguages } from '../../voices/languages';
import { useQwenPickerVoices } from '../../voices/picker/pickerVoices';
import { VoiceSelectModal, type VoiceTab } from '../../voices/picker/VoiceSelectModal';
import { useApplyVoiceListener } from '../../voices/useApplyVoiceListener';
import { OneVoiceActions } from '../ActionBar';
import type { EnginePageProps } from '../engineChoice';
import shared from '../engines.module.css';
import { OneVoiceScript } from '../OneVoiceScript';
import { speechScriptPlaceholder } from '../placeholders';
import { SpeechResultPanel } from '../result/SpeechResultPanel';
import { SpeechConfigPanel } from '../SpeechConfigPanel';
import { SpeechInstructionInput } from '../SpeechInstructionInput';
import { useOpenPart } from '../useOpenPart';
import { useSpokenVoice } from '../useSpokenVoice';
import { chooseVoice, clearVoice } from '../voiceChoice';
import { generateQwenSpeech, qwenDocument, qwenLimit, qwenRun, usualLanguage } from './qwenSpeech';

const languages = voiceLanguages.map(({ type, label }) => ({ value: type, label }));
const { change } = qwenDocument;

/** Speaks with Qwen, also in voices that the user makes on the spot. */
export function QwenSpeechPage({ active, mode }: EnginePageProps) {
  const script = useRef<ScriptHandle>(null);
  const { voice, languageType, instruction } = useSpeechSettings(qwenDocument);
  const { isGenerating } = useSpeechRun(qwenRun);
  const voices = useQwenPickerVoices();
  const [picker, setPicker] = useOpenPart<VoiceTab>(active);
  const { nameOf, picked, spoken } = useSpokenVoice(voice, 'qwen', voices);

  function take(id: string) {
    // A voice that was made just now is missing in this page's list.
    const made = loadMyVoices().find(one => one.id === id);
    if (id) chooseVoice(qwenDocument, script.current, { id, name: made?.name ?? nameOf(id) });
    else clearVoice(qwenDocument);
  }
  const isMaking = mode === 'voice-design' || mode === 'voice-clone';
  const isKnown = (id: string) => voices.some(one => one.id === id) || id.startsWith('qwen-tts-');
  useApplyVoiceListener(active && !isMaking, isKnown, take);
  const panel = {
    active,
    selectedVoice: voice,
    // `voice` is the one from when the new one was ordered: another may have been picked since.
    onVoiceCreated: (id: string) => voice === qwenDocument.read().voice && take(id),
    onVoiceSelect: take,
  };

  return (
    <>
      {!isMaking && <DashScopeKeyBanner />}
      {mode === 'voice-design' && <QwenVoiceDesignPanel {...panel} />}
      {mode === 'voice-clone' && <QwenVoiceClonePanel {...panel} />}
      <OneVoiceScript document={qwenDocument}>
        {editor => (
          <ScriptEditor
            {...editor}
            ref={script}
            max={qwenLimit}
            disabled={isGenerating}
            placeholder={
              isMaking
                ? '请输入要转换为语音的文本内容...（@ 或「＋添加参考音色」选择音色）'
                : speechScriptPlaceholder(mode)
            }
            pickedVoices={picked}
            onOpenVoicePicker={() => setPicker('standard')}
          />
        )}
      </OneVoiceScript>
      {mode === 'instruct' &&
        (voice && !takesInstructions(voice) ? (
          <p className={shared.hint}>当前音色不支持语音指令，将按原文朗读</p>
        ) : (
          <SpeechInstructionInput
            value={instruction}
            disabled={isGenerating}
            onChange={next => change({ instruction: next })}
          />
        ))}
      <OneVoiceActions
        document={qwenDocument}
        max={qwenLimit}
        isGenerating={isGenerating}
        onGenerate={() => void generateQwenSpeech()}
      />
      <SpeechResultPanel run={qwenRun} onRetry={() => void generateQwenSpeech()} />
      <SpeechConfigPanel
        active={active}
        mode={mode}
        voice={spoken}
        onOpenVoicePicker={() => setPicker('standard')}
        languageValue={languageType}
        languageOptions={languages}
        onLanguageChange={value => change({ languageType: value })}
        onReset={() => change({ languageType: usualLanguage })}
      />
      {picker && (
        <VoiceSelectModal
          open
          provider="qwen"
          voices={voices}
          selectedVoice={voice}
          voiceTab={picker}
          onVoiceTabChange={setPicker}
          onSelectVoice={take}
          onClose={() => setPicker(undefined)}
          cloneContent={
            <QwenVoiceClonePanel
              {...panel}
              active={picker === 'clone'}
              onVoiceSelect={id => {
                take(id);
                if (id) setPicker(undefined);
              }}
            />
          }
        />
      )}
    </>
  );
}
