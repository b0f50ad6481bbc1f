import { takesInstructions } from '@/models/speech/qwenVoices';
import { ScriptEditor } from '../../script/ScriptEditor';
import { useSpeechSettings } from '../../stores/speechDocument';
import { QwenVoiceClonePanel } from '../../voices/clone/QwenVoiceClonePanel';
import { DashScopeKeyBanner } from '../../voices/DashScopeKeyBanner';
import { QwenVoiceDesignPanel } from '../../voices/design/QwenVoiceDesignPanel';
import { voiceLanguages } from '../../voices/languages';
import { useQwenPickerVoices } from '../../voices/picker/pickerVoices';
import { useApplyVoiceListener } from '../../voices/useApplyVoiceListener';
import type { EnginePageProps } from '../engineChoice';
import { OneVoicePage, useOneVoice } from '../OneVoicePage';
import { speechScriptPlaceholder } from '../placeholders';
import { SpeechInstructionInput } from '../SpeechInstructionInput';
import { generateQwenSpeech, qwenDocument, qwenLimit, qwenRun, usualLanguage } from './qwenSpeech';

const languages = voiceLanguages.map(({ type, label }) => ({ value: type, label }));
const { change } = qwenDocument;

/** Speaks with Qwen, also in voices that the user makes on the spot. */
export function QwenSpeechPage({ active, mode }: EnginePageProps) {
  const { voice, languageType, instruction } = useSpeechSettings(qwenDocument);
  const voices = useQwenPickerVoices();
  const page = useOneVoice({ active, document: qwenDocument, run: qwenRun, model: 'qwen', voices });
  const { isGenerating, choose } = page;
  const isMaking = mode === 'voice-design' || mode === 'voice-clone';
  const isKnown = (id: string) => voices.some(one => one.id === id) || id.startsWith('qwen-tts-');
  useApplyVoiceListener(active && !isMaking, isKnown, choose);
  const panel = {
    active,
    selectedVoice: voice,
    // `voice` is the one from when the new one was ordered: another may have been picked since.
    onVoiceCreated: (id: string) => voice === qwenDocument.read().voice && choose(id),
    onVoiceSelect: choose,
  };

  return (
    <>
      {!isMaking && <DashScopeKeyBanner />}
      {mode === 'voice-design' && <QwenVoiceDesignPanel {...panel} />}
      {mode === 'voice-clone' && <QwenVoiceClonePanel {...panel} />}
      <OneVoicePage
        page={page}
        mode={mode}
        max={qwenLimit}
        editor={editor => (
          <ScriptEditor
            {...editor}
            placeholder={
              isMaking
                ? '请输入要转换为语音的文本内容...（@ 或「＋添加参考音色」选择音色）'
                : speechScriptPlaceholder(mode)
            }
          />
        )}
        clones={own => <QwenVoiceClonePanel {...panel} {...own} />}
        onPick={choose}
        onGenerate={() => void generateQwenSpeech()}
        languageValue={languageType}
        languageOptions={languages}
        onLanguageChange={value => change({ languageType: value })}
        onReset={() => change({ languageType: usualLanguage })}
      >
        {mode === 'instruct' &&
          (voice && !takesInstructions(voice) ? (
            <p className="cx-note">当前音色不支持语音指令，将按原文朗读</p>
          ) : (
            <SpeechInstructionInput
              value={instruction}
              disabled={isGenerating}
              onChange={next => change({ instruction: next })}
            />
          ))}
      </OneVoicePage>
    </>
  );
}
