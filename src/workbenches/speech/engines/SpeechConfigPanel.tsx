/*
 * Lays out the settings beside the script: a hint on the mode, the voice, the language, the
 * sliders if the engine has them, and a reset. It holds no state, so values come in as props and
 * changes leave through callbacks to the page that owns the document.
 */
import { Button } from '@/kit/controls/Button';
import { Select, type SelectOption } from '@/kit/overlays/Select';
import type { SpeechBaseParams } from '../script/ssml/presets';
import { SpeechSliders } from '../script/ssml/SpeechSliders';
import { SpeechSettings } from '../shell/SpeechSettings';
import type { EngineMode } from './engineChoice';
import styles from './engines.module.css';
import { VoiceButton } from './VoiceButton';

/**
 * Keyed by EngineMode, so a new mode doesn't compile without its hint.
 */
const hints: Record<EngineMode, string> = {
  standard: '选择音色后直接合成，可在文中用 [ ] 描述语气',
  instruct: '用一句话控制语气、情绪与方言',
  'voice-design': '用文字描述一个新音色，再用它说话',
  'voice-clone': '复刻自己的声音，再用它说话',
  'image-ref': '让模型看图配音',
};

export interface SpeechConfigPanelProps {
  active: boolean;
  mode: EngineMode;
  /**
   * Undefined while no voice is chosen; VoiceButton then shows its own words for that.
   */
  voice: { id: string; name: string; previewUrl?: string } | undefined;
  onOpenVoicePicker(): void;
  languageValue: string;
  languageOptions: readonly SelectOption[];
  onLanguageChange(value: string): void;
  /** Missing where the engine has no sliders. */
  sliders?: SpeechBaseParams & { disabled?: boolean; onChange(change: Partial<SpeechBaseParams>): void };
  /**
   * The page decides which values a reset brings back, as the panel knows no defaults.
   */
  onReset(): void;
}

/** The settings that the pages of DashScope's engines share. */
export function SpeechConfigPanel(props: SpeechConfigPanelProps) {
  const { active, mode, voice, sliders } = props;
  return (
    <SpeechSettings active={active}>
      <div className={`cx-column ${styles.settings}`}>
        <p className="cx-note">{hints[mode]}</p>
        <h4>音色</h4>
        <VoiceButton voice={voice} onPick={props.onOpenVoicePicker} />
        <h4>语种</h4>
        <Select
          aria-label="语种"
          value={props.languageValue}
          options={props.languageOptions}
          onChange={props.onLanguageChange}
        />
        {sliders && <h4>参数</h4>}
        {sliders && <SpeechSliders {...sliders} volumeKind="loudness" />}
        <Button variant="ghost" size="sm" onClick={props.onReset}>
          重置
        </Button>
      </div>
    </SpeechSettings>
  );
}
