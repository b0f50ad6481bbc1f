/*
 * Draws the settings for text to speech, voice cloning and Kling's speech. The popovers keep no
 * state: bindField turns a setting's name into the value and the change handler that a control
 * takes. Slider ranges stand beside help texts that repeat them, so the two have to change
 * together.
 */
import { Slider } from '@/kit/controls/Slider';
import { bindField } from '../controls/bindField';
import { Note, ParamsPanel, PillField, SwitchRow } from '../controls/fields';
import { OptionSelect } from '../controls/OptionSelect';
import type { ConfigProps } from '../records';
import { CatalogVoiceSelect } from '../voices/CatalogVoiceSelect';
import { VoiceSelect } from '../voices/VoiceSelect';
import {
  KLING_TTS_LANGUAGES,
  KLING_TTS_VOICES,
  LANGUAGE_BOOST_OPTIONS,
  TTS_EMOTIONS,
  VOICE_CLONE_BASE_MODELS,
} from './speechOptions';

/**
 * Step and format belong together, as fewer decimals than the step has would hide a move. Rounding
 * also covers floating-point remainders: 0.1 + 0.2 is shown as 0.3.
 */
const tenths = { step: 0.1, format: (value: number) => value.toFixed(1) };
/**
 * Two decimals also match the summary of text to speech, where a speed of 1 reads 1.00.
 */
const hundredths = { step: 0.01, format: (value: number) => value.toFixed(2) };

export function TtsParamsPopover(settings: ConfigProps) {
  const field = bindField(settings);
  return (
    <ParamsPanel heading="参数设置 · 音频">
      <CatalogVoiceSelect label="音色" {...field('ttsVoiceId')} />
      <PillField label="情绪" options={TTS_EMOTIONS} {...field('ttsEmotion')} />
      <Slider
        label="语速"
        help="范围 0.5–2，1.0 为原速"
        min={0.5}
        max={2}
        {...hundredths}
        {...field('ttsSpeed')}
      />
      <Slider label="音量" help="范围 0.1–10" min={0.1} max={10} {...hundredths} {...field('ttsVolume')} />
      <Slider label="音调" help="范围 −12～12（半音）" min={-12} max={12} step={1} {...field('ttsPitch')} />
    </ParamsPanel>
  );
}

/**
 * Cloning takes exactly one sound, so none and two both bring the warning, with the count in it.
 * The note only informs; the settings below can be changed either way.
 */
export function VoiceCloneParamsPopover({
  selectedAudioCount,
  ...settings
}: ConfigProps & { selectedAudioCount: number }) {
  const field = bindField(settings);
  return (
    <ParamsPanel heading="参数设置 · 声音克隆">
      {selectedAudioCount === 1 ? (
        <Note tone="ok">参考音频：已选中 1 个音频节点</Note>
      ) : (
        <Note tone="warn">参考音频：请选中 1 个音频节点（当前 {selectedAudioCount} 个）</Note>
      )}
      <PillField label="基础引擎" options={VOICE_CLONE_BASE_MODELS} {...field('vcBaseModel')} />
      <Slider label="相似度" help="范围 0–1" min={0} max={1} {...tenths} {...field('vcAccuracy')} />
      <OptionSelect label="语种增强" options={LANGUAGE_BOOST_OPTIONS} {...field('vcLanguageBoost')} />
      <SwitchRow label="降噪" {...field('vcNoiseReduction')} />
      <SwitchRow label="音量归一" {...field('vcVolumeNormalization')} />
    </ParamsPanel>
  );
}

/**
 * The voices are a fixed list, so the plain VoiceSelect is enough. The speed has thirteen stops,
 * from 0.8 to 2.0 in tenths.
 */
export function KlingTtsParamsPopover(settings: ConfigProps) {
  const field = bindField(settings);
  return (
    <ParamsPanel heading="参数设置 · 可灵 TTS">
      <VoiceSelect label="音色" options={KLING_TTS_VOICES} {...field('klingTtsVoiceId')} />
      <PillField
        label="语种（需与音色匹配）"
        options={KLING_TTS_LANGUAGES}
        {...field('klingTtsVoiceLanguage')}
      />
      <Slider label="语速" help="范围 0.8–2" min={0.8} max={2} {...tenths} {...field('klingTtsVoiceSpeed')} />
    </ParamsPanel>
  );
}
