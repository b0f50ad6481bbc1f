import { useEffect, useEffectEvent, useRef } from 'react';
import { languageName } from '@/console/model/voices/libraryVoices';
import { toast } from '@/kit/dialogs/toast';
import { ScriptArea } from '../../script/ScriptArea';
import { type VoicePreset, voicePresetService } from '../../script/ssml/presets';
import { type SpeechAdvancedParams, SpeechParamsChip } from '../../script/ssml/SpeechParamsChip';
import type { ScriptHandle } from '../../script/useScriptEditing';
import { useSpeechSettings } from '../../stores/speechDocument';
import { useSpeechRun } from '../../stores/speechRun';
import { CosyVoiceClonePanel } from '../../voices/clone/CosyVoiceClonePanel';
import { cloneName, isCloneVoice } from '../../voices/clone/cosyClone';
import { DashScopeKeyBanner } from '../../voices/DashScopeKeyBanner';
import { useCosyPickerVoices } from '../../voices/picker/pickerVoices';
import { VoiceSelectModal, type VoiceTab } from '../../voices/picker/VoiceSelectModal';
import { useApplyVoiceListener } from '../../voices/useApplyVoiceListener';
import { OneVoiceActions } from '../ActionBar';
import { chooseEngine, type EnginePageProps } from '../engineChoice';
import shared from '../engines.module.css';
import { InstructPanelSwitch } from '../instruct/InstructPanelSwitch';
import { choiceOf, hasSystemInstruct, usualInstruct } from '../instruct/instructions';
import { OneVoiceScript } from '../OneVoiceScript';
import { speechScriptPlaceholder } from '../placeholders';
import { TimedSpeechResult } from '../result/TimedSpeechResult';
import { SpeechConfigPanel } from '../SpeechConfigPanel';
import { SpeechInstructionInput } from '../SpeechInstructionInput';
import { useOpenPart } from '../useOpenPart';
import { useSpokenVoice } from '../useSpokenVoice';
import { chooseVoice, clearVoice } from '../voiceChoice';
import { type CosySpeech, cosyLimit, instructionOf, markedLength, usualParams } from './cosySpeech';

const languages = [
  { value: 'auto', label: '自动' },
  ...['zh', 'en', 'fr', 'de', 'ja', 'ko', 'ru'].map(code => ({ value: code, label: languageName(code) })),
];

/** Speaks with CosyVoice: long scripts, markup, and the user's clones. */
export function CosyVoicePage({ active, mode, speech }: EnginePageProps & { speech: CosySpeech }) {
  const { model, document, run, generate } = speech;
  const { change } = document;
  const script = useRef<ScriptHandle>(null);
  const doc = useSpeechSettings(document);
  const { isGenerating } = useSpeechRun(run);
  const voices = useCosyPickerVoices(model);
  const [picker, setPicker] = useOpenPart<VoiceTab>(active);
  const { voice, rate, pitch, volume, ssmlMode, ssmlParams, instructText, instructChoice } = doc;
  const preset = voices.find(({ id }) => id === voice);
  const isClone = isCloneVoice(voice, model);
  const takesInstruction = isClone || Boolean(preset?.instruct);
  const { nameOf, picked, spoken } = useSpokenVoice(voice, model, voices, cloneName);

  const ownTab = mode === 'voice-clone' ? 'clone' : 'standard';
  // A user who has chosen a clone already wants to speak with it.
  const needsClone = useEffectEvent(() => mode === 'voice-clone' && !isClone);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the user has turned to the mode
  useEffect(() => {
    if (active) setPicker(needsClone() ? 'clone' : undefined);
  }, [active, mode, setPicker]);

  const takesAnyInstruction = (id: string) =>
    !hasSystemInstruct(id) && voices.some(one => one.id === id && one.instruct);

  function take(id: string) {
    if (!id) return clearVoice(document);
    chooseVoice(document, script.current, { id, name: nameOf(id) });
    const takesSsml = isCloneVoice(id, model) || voices.some(one => one.id === id && one.ssml);
    // Many voices understand only instructions of their own.
    const keepsText = takesAnyInstruction(id) && takesAnyInstruction(voice);
    change({
      instructChoice: usualInstruct,
      ...(!keepsText && { instructText: '' }),
      ...(!takesSsml && { ssmlMode: false }),
    });
  }
  const isKnown = (id: string) => voices.some(one => one.id === id) || isCloneVoice(id, model);
  useApplyVoiceListener(active, isKnown, take);

  function changeAdvanced({ enableInstruct, ...params }: Partial<SpeechAdvancedParams>) {
    if (enableInstruct !== undefined) chooseEngine(model, enableInstruct ? 'instruct' : 'standard');
    change(params);
  }
  function loadPreset({ params: { instructText: text, ...params } }: VoicePreset) {
    const instruction = { instructText: text, instructChoice: choiceOf(voice, text) };
    change({ ...params, ...(text && takesInstruction && instruction) });
  }
  function savePreset(name: string) {
    if (!name.trim()) return toast.error('请输入预设名称');
    voicePresetService.savePreset(name, { rate, pitch, volume, instructText: instructionOf(doc) });
    toast.success('预设已保存');
  }

  return (
    <>
      <DashScopeKeyBanner />
      <OneVoiceScript document={document}>
        {editor => (
          <ScriptArea
            {...editor}
            ref={script}
            max={cosyLimit}
            sentLength={ssmlMode ? text => markedLength(text, ssmlParams) : undefined}
            disabled={isGenerating}
            placeholder={mode === 'voice-clone' ? undefined : speechScriptPlaceholder(mode, ssmlMode)}
            ssmlMode={ssmlMode}
            ssmlParams={ssmlParams}
            onSsmlParamsChange={next => change({ ssmlParams: next })}
            pickedVoices={picked}
            onOpenVoicePicker={() => setPicker(ownTab)}
          />
        )}
      </OneVoiceScript>
      {mode === 'instruct' && (
        <>
          {takesAnyInstruction(voice) && (
            <SpeechInstructionInput
              value={instructText}
              disabled={isGenerating}
              onChange={text => change({ instructText: text })}
            />
          )}
          <InstructPanelSwitch
            voiceId={voice}
            isCloneVoice={isClone}
            modelType={model === 'cosyvoice-v3-plus' ? 'plus' : 'flash'}
            choice={instructChoice}
            onChoose={next => change({ instructChoice: next })}
            currentInstruction={instructionOf(doc)}
            onInstructionChange={text => change({ instructText: text })}
          />
          {!takesInstruction && (
            <p className={shared.hint}>
              {voice ? '当前音色不支持语音指令，将按原文朗读' : '选择音色后，可在此设定它的语气'}
            </p>
          )}
        </>
      )}
      <OneVoiceActions
        document={document}
        max={cosyLimit}
        isGenerating={isGenerating}
        onGenerate={() => void generate()}
      >
        <SpeechParamsChip
          baseParams={{ rate, pitch, volume }}
          onBaseParamsChange={change}
          advancedParams={{ ...doc, enableInstruct: mode === 'instruct' }}
          onAdvancedParamsChange={changeAdvanced}
          selectedVoice={voice || null}
          selectedVoiceConfig={preset}
          isCloneVoice={isClone}
          onLoadPreset={loadPreset}
          onSavePreset={savePreset}
          disabled={isGenerating}
        />
      </OneVoiceActions>
      <TimedSpeechResult run={run} onRetry={() => void generate()} />
      <SpeechConfigPanel
        active={active}
        mode={mode}
        voice={spoken}
        onOpenVoicePicker={() => setPicker(ownTab)}
        languageValue={doc.languageHints[0] ?? 'auto'}
        languageOptions={languages}
        onLanguageChange={code => change({ languageHints: code === 'auto' ? [] : [code] })}
        sliders={{ rate, pitch, volume, disabled: ssmlMode, onChange: change }}
        onReset={() => change({ ...usualParams, languageHints: ['zh'] })}
      />
      {picker && (
        <VoiceSelectModal
          open
          provider={model}
          voices={voices}
          selectedVoice={voice}
          voiceTab={picker}
          onVoiceTabChange={setPicker}
          onSelectVoice={take}
          onClose={() => setPicker(undefined)}
          cloneContent={
            <CosyVoiceClonePanel
              model={model}
              active={picker === 'clone'}
              selectedVoice={voice}
              onVoiceCreated={id => {
                take(id);
                setPicker('standard');
              }}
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
