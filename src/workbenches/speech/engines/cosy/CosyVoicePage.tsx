/*
 * Connects a CosyVoice document and its run to the layout for one voice, and adds markup,
 * instructions, presets and clones. Picks in the window, new clones and voices sent by window
 * event all go through take, which chooses the voice and then drops settings that don't suit it.
 * The mode lives in engineChoice rather than in the document, so turning instructions on or off
 * goes through chooseEngine. Generating needs no arguments from here, because generate reads the
 * document itself.
 */
import { useEffect, useEffectEvent } from 'react';
import { languageName } from '@/console/model/voices/libraryVoices';
import { toast } from '@/kit/dialogs/toast';
import { ScriptArea } from '../../script/ScriptArea';
import { type VoicePreset, voicePresetService } from '../../script/ssml/presets';
import { type SpeechAdvancedParams, SpeechParamsChip } from '../../script/ssml/SpeechParamsChip';
import { useSpeechSettings } from '../../stores/speechDocument';
import { CosyVoiceClonePanel } from '../../voices/clone/CosyVoiceClonePanel';
import { cloneName, isCloneVoice } from '../../voices/clone/cosyClone';
import { DashScopeKeyBanner } from '../../voices/DashScopeKeyBanner';
import { useCosyPickerVoices } from '../../voices/picker/pickerVoices';
import { useApplyVoiceListener } from '../../voices/useApplyVoiceListener';
import { chooseEngine, type EnginePageProps } from '../engineChoice';
import { InstructPanelSwitch } from '../instruct/InstructPanelSwitch';
import { choiceOf, hasSystemInstruct, usualInstruct } from '../instruct/instructions';
import { OneVoicePage, useOneVoice } from '../OneVoicePage';
import { speechScriptPlaceholder } from '../placeholders';
import { SpeechInstructionInput } from '../SpeechInstructionInput';
import { type CosySpeech, cosyLimit, instructionOf, markedLength, usualParams } from './cosySpeech';

/**
 * "auto" is no language code but stands for an empty list of hints: choosing it stores [], while
 * choosing "en" stores ["en"].
 */
const languages = [
  { value: 'auto', label: '自动' },
  ...['zh', 'en', 'fr', 'de', 'ja', 'ko', 'ru'].map(code => ({ value: code, label: languageName(code) })),
];

/** Speaks with CosyVoice: long scripts, markup, and the user's clones. */
export function CosyVoicePage({ active, mode, speech }: EnginePageProps & { speech: CosySpeech }) {
  const { model, document, generate } = speech;
  const { change } = document;
  const doc = useSpeechSettings(document);
  const voices = useCosyPickerVoices(model);
  const ownTab = mode === 'voice-clone' ? 'clone' : 'standard';
  // The spread brings in the document and the run. A clone that is in neither list still gets a
  // name from cloneName.
  const page = useOneVoice({ ...speech, active, voices, ownTab, nameUnknown: cloneName });
  const { isGenerating, openTab } = page;
  const { voice, rate, pitch, volume, ssmlMode, ssmlParams, instructText, instructChoice } = doc;
  const preset = voices.find(({ id }) => id === voice);
  const isClone = isCloneVoice(voice, model);
  // A clone needs no entry in the list to take instructions; a listed voice must be marked for it.
  // Without a voice this is false.
  const takesInstruction = isClone || Boolean(preset?.instruct);

  // A user who has chosen a clone already wants to speak with it.
  const needsClone = useEffectEvent(() => mode === 'voice-clone' && !isClone);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the user has turned to the mode
  useEffect(() => {
    // Entering a mode opens the clones if one is needed and otherwise closes the window. As
    // needsClone is an effect event, it sees the latest voice without making the effect run at
    // each change of voice, so the window doesn't spring open while the user picks.
    if (active) openTab(needsClone() ? 'clone' : undefined);
  }, [active, mode, openTab]);

  // True for voices that follow free text. Those with fixed instructions and ids outside the list
  // give false.
  const takesAnyInstruction = (id: string) =>
    !hasSystemInstruct(id) && voices.some(one => one.id === id && one.instruct);

  // The one way in which a voice reaches this page's document together with the settings that
  // depend on it.
  function take(id: string) {
    page.choose(id);
    // Without a voice there is nothing to fit the settings to, so they stay as they are.
    if (!id) return;
    const takesSsml = isCloneVoice(id, model) || voices.some(one => one.id === id && one.ssml);
    // Many voices understand only instructions of their own.
    const keepsText = takesAnyInstruction(id) && takesAnyInstruction(voice);
    // Typed words survive only between two voices that both follow free text; voice is still the
    // previous one here, as it comes from the render before page.choose. Markup is switched off
    // for a voice that can't read it, but never switched on.
    change({
      instructChoice: usualInstruct,
      ...(!keepsText && { instructText: '' }),
      ...(!takesSsml && { ssmlMode: false }),
    });
  }
  // A clone counts by its id and the model, so one that isn't listed yet is accepted too.
  const isKnown = (id: string) => voices.some(one => one.id === id) || isCloneVoice(id, model);
  useApplyVoiceListener(active, isKnown, take);

  // enableInstruct is no field of the document but the mode in another form, so it is split off
  // before the rest is stored. False has a meaning of its own, the way back to "standard", hence
  // the test for undefined.
  function changeAdvanced({ enableInstruct, ...params }: Partial<SpeechAdvancedParams>) {
    if (enableInstruct !== undefined) chooseEngine(model, enableInstruct ? 'instruct' : 'standard');
    change(params);
  }
  // The sliders of a preset are always taken over. Its instruction is split off and follows only
  // if there is one and the current voice can use it.
  function loadPreset({ params: { instructText: text, ...params } }: VoicePreset) {
    const instruction = { instructText: text, instructChoice: choiceOf(voice, text) };
    change({ ...params, ...(text && takesInstruction && instruction) });
  }
  // Stores the instruction as it would be spoken, not the raw field: for a voice with fixed
  // instructions that is the chosen sentence, which choiceOf can turn into a choice again on
  // loading.
  function savePreset(name: string) {
    if (!name.trim()) return toast.error('请输入预设名称');
    voicePresetService.savePreset(name, { rate, pitch, volume, instructText: instructionOf(doc) });
    toast.success('预设已保存');
  }

  // With markup on, the script is measured by markedLength and the sliders are locked, because
  // generate then leaves rate, pitch and volume out of the order. A reset touches the sliders and
  // the language, but not the script, the voice or the instruction.
  return (
    <>
      <DashScopeKeyBanner />
      <OneVoicePage
        page={page}
        mode={mode}
        max={cosyLimit}
        editor={editor => (
          <ScriptArea
            {...editor}
            sentLength={ssmlMode ? text => markedLength(text, ssmlParams) : undefined}
            placeholder={mode === 'voice-clone' ? undefined : speechScriptPlaceholder(mode, ssmlMode)}
            ssmlMode={ssmlMode}
            ssmlParams={ssmlParams}
            onSsmlParamsChange={next => change({ ssmlParams: next })}
          />
        )}
        params={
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
        }
        clones={own => (
          <CosyVoiceClonePanel
            {...own}
            model={model}
            onVoiceCreated={id => {
              // Calls take directly instead of onVoiceSelect, which would close the window. The
              // new clone is chosen and the window stays open on the standard tab.
              take(id);
              openTab('standard');
            }}
          />
        )}
        onPick={take}
        onGenerate={() => void generate()}
        languageValue={doc.languageHints[0] ?? 'auto'}
        languageOptions={languages}
        onLanguageChange={code => change({ languageHints: code === 'auto' ? [] : [code] })}
        sliders={{ rate, pitch, volume, disabled: ssmlMode, onChange: change }}
        onReset={() => change({ ...usualParams, languageHints: ['zh'] })}
      >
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
              <p className="cx-note">
                {voice ? '当前音色不支持语音指令，将按原文朗读' : '选择音色后，可在此设定它的语气'}
              </p>
            )}
          </>
        )}
      </OneVoicePage>
    </>
  );
}
