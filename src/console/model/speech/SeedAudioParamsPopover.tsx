/*
 * Draws the settings of a Seed Audio run under a note that tells where the voice comes from. The
 * counts of selected references settle the mode first; only in speaker mode can a voice be chosen
 * and previewed, while format, sample rate and sliders stay open in each mode. Values are read and
 * changed by setting name through bindField, so the component holds no copy of them.
 */
import { Slider } from '@/kit/controls/Slider';
import { bindField } from '../controls/bindField';
import { Note, ParamsPanel, PillField } from '../controls/fields';
import type { ConfigProps } from '../records';
import { seedAudioLanguageOrder } from '../voices/builtInVoices';
import { getSeedAudioVoices } from '../voices/providerVoices';
import type { SeedAudioVoice } from '../voices/records';
import { useSeedAudioPreview, useVoiceCatalog } from '../voices/useVoicePreview';
import { VoiceSelect } from '../voices/VoiceSelect';
import { GENDER_LABELS, type VoiceOption } from '../voices/voiceOptions';
import { automaticVoice, SEED_AUDIO_FORMATS, SEED_AUDIO_SAMPLE_RATES } from './speechOptions';
import { resolveSeedAudioRefMode, type SeedAudioRefCounts } from './speechRules';

/**
 * An empty name falls back to the id. The hint skips an empty gender label or scene, so no stray
 * dot is left.
 */
const optionOf = ({ id, name, langLabel, gender, scene }: SeedAudioVoice): VoiceOption => ({
  value: id,
  label: name || id,
  group: langLabel,
  hint: [GENDER_LABELS[gender], scene].filter(Boolean).join('·'),
});

/**
 * Shared by speed and volume. Zero, which changes nothing, isn't the middle: it lies a third of
 * the way along, 50 of 150 steps.
 */
const rate = { min: -50, max: 100, step: 1, help: '范围 -50 ~ 100，0 = 不调整' };

export function SeedAudioParamsPopover({
  refCounts,
  ...settings
}: ConfigProps & { refCounts: SeedAudioRefCounts }) {
  const field = bindField(settings);
  const { mode, overLimit, text } = resolveSeedAudioRefMode(refCounts);
  const hasSpeaker = mode === 'speaker';
  const voices = getSeedAudioVoices(useVoiceCatalog());
  const preview = useSeedAudioPreview(hasSpeaker);
  // An accepted reference is confirmed with 'ok'; speaker mode needs none and stays plain. Too
  // many references override both with a warning.
  const tone = hasSpeaker ? 'plain' : 'ok';
  return (
    <ParamsPanel heading="参数设置 · Seed Audio">
      <Note tone={overLimit ? 'warn' : tone}>{text}</Note>
      <VoiceSelect
        label="音色"
        searchable
        options={voices.map(optionOf)}
        leadingOption={automaticVoice}
        groupOrder={seedAudioLanguageOrder}
        preview={preview}
        disabled={!hasSpeaker}
        {...field('seedAudioVoiceId')}
      />
      <PillField label="输出格式" options={SEED_AUDIO_FORMATS} {...field('seedAudioFormat')} />
      <PillField label="采样率" options={SEED_AUDIO_SAMPLE_RATES} {...field('seedAudioSampleRate')} />
      <Slider label="语速" {...rate} {...field('seedAudioSpeechRate')} />
      <Slider label="音量" {...rate} {...field('seedAudioLoudnessRate')} />
      <Slider
        label="音调"
        help="范围 -12 ~ 12，0 = 不调整"
        min={-12}
        max={12}
        step={1}
        {...field('seedAudioPitchRate')}
      />
    </ParamsPanel>
  );
}
