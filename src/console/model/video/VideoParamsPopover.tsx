/*
 * Draws the video settings that the model, the task and the selected references allow.
 * videoChoices decides what is offered, and an empty list or a false flag leaves its row out.
 * Changes pass through choose, which adds the settings tied to them; the ratio picker alone
 * patches the configuration directly. Voices are chosen in a window of their own, which is only
 * opened from here.
 */
import { TogglePill } from '@/kit/controls/TogglePill';
import { bindField } from '../controls/bindField';
import { ParamsPanel, SwitchRow } from '../controls/fields';
import { LockedRatio, RatioPicker } from '../controls/RatioPicker';
import { SegmentedPicker } from '../controls/SegmentedPicker';
import type { ConfigPatch, ParamsProps } from '../records';
import { DurationSlider } from './DurationSlider';
import styles from './video.module.css';
import { klingModeLabels, videoChoices, withTiedSettings } from './videoChoices';

const referenceVideoTypes = [
  { value: 'feature', label: '特征参考' },
  { value: 'base', label: '视频编辑' },
] as const;

const orientations = [
  { value: 'image', label: '跟随图片' },
  { value: 'video', label: '跟随视频' },
] as const;

export function VideoParamsPopover(props: ParamsProps & { onOpenVoiceManager(): void }) {
  const { ctx, config, setConfig, onOpenVoiceManager } = props;
  const offered = videoChoices(ctx);
  // Counts the saved voices, so the badge changes when the voice window is confirmed, not while
  // its draft is edited.
  const voiceCount = config.klingVoiceIds.length;
  // The choice and its ties go out as one patch, so the configuration never holds half of them: on
  // kling-v3, 720P brings the mode 'std' along.
  const choose = (choice: ConfigPatch) => setConfig(withTiedSettings(ctx, choice));
  // Given choose in place of setConfig, each bound row keeps the ties without knowing about them.
  const field = bindField({ config, setConfig: choose });

  // The setting holds the words 'on' and 'off', so the switch's boolean is translated here and
  // compared with 'on' for display.
  function switchSound(isOn: boolean) {
    choose({ klingSound: isOn ? 'on' : 'off' });
    // The voice window opens by itself only when sound is switched on for this one model and no
    // voice is saved yet. Otherwise the user opens it with the pill below.
    if (isOn && offered.voices && voiceCount === 0 && ctx.model.id === 'kling-v2-6') onOpenVoiceManager();
  }

  return (
    <ParamsPanel>
      {offered.durations.length > 0 && <DurationSlider options={offered.durations} {...field('duration')} />}
      {offered.sizes.length > 0 && (
        <SegmentedPicker
          label="分辨率"
          options={offered.sizes.map(value => ({ value, label: value }))}
          {...field('videoSize')}
        />
      )}
      {offered.modes.length > 0 && (
        <SegmentedPicker
          label="模式"
          options={offered.modes.map(value => ({ value, label: klingModeLabels[value] }))}
          {...field('klingMode')}
        />
      )}
      {offered.referenceVideoType && (
        <SegmentedPicker
          label="参考视频类型"
          options={referenceVideoTypes}
          {...field('klingReferenceVideoType')}
        />
      )}
      {offered.keepOriginalSound && (
        <SwitchRow
          label="保留原声"
          value={config.klingKeepOriginalSound === 'yes'}
          onChange={keeps => choose({ klingKeepOriginalSound: keeps ? 'yes' : 'no' })}
        />
      )}
      {offered.characterOrientation && (
        <SegmentedPicker label="角色朝向" options={orientations} {...field('klingCharacterOrientation')} />
      )}
      {offered.sound && (
        <SwitchRow label="生成声音" value={config.klingSound === 'on'} onChange={switchSound} />
      )}
      {offered.containsFace && <SwitchRow label="包含人脸" {...field('seedanceContainsFace')} />}
      {offered.voices && (
        <div className={`cx-ends cx-second ${styles.voices}`}>
          音色
          <TogglePill active={voiceCount > 0} onClick={onOpenVoiceManager}>
            选择音色{voiceCount > 0 && <b>{voiceCount}</b>}
          </TogglePill>
        </div>
      )}
      {offered.ratios.length > 0 &&
        (offered.isRatioLocked ? (
          <LockedRatio />
        ) : (
          <RatioPicker config={config} setConfig={setConfig} ratios={offered.ratios} />
        ))}
    </ParamsPanel>
  );
}
