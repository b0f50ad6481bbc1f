import { Button } from '@/kit/controls/Button';
import { Switch } from '@/kit/controls/Switch';
import { useSpeechDocument } from '../../../stores/speechDocument';
import shared from '../../engines.module.css';
import { VoiceButton } from '../../VoiceButton';
import { SeedSliders } from '../SeedSliders';
import { type SeedVoice, seedVoiceOf } from '../seedVoices';
import { type Slot, seedSpeechDocument } from './document';
import styles from './seedSpeech.module.css';
import { VoiceStylePicker } from './VoiceStylePicker';

const kinds = [
  { dialog: false, label: '单人模式', hint: '细腻控制语气等' },
  { dialog: true, label: '双人对话', hint: '模型理解语境' },
];

const { change } = seedSpeechDocument;

/** Who speaks, and how. */
export function SeedSpeechSidePanel({
  voices,
  onPickVoice,
}: {
  voices: readonly SeedVoice[];
  onPickVoice(slot: Slot): void;
}) {
  const doc = useSpeechDocument(seedSpeechDocument);
  const { dialog } = doc;
  const slot = (number: Slot) => {
    const voice = seedVoiceOf(voices, doc[`voiceId${number}`]);
    return (
      <>
        <h4>{dialog ? `音色${number}` : '音色'}</h4>
        <VoiceButton voice={voice} onPick={() => onPickVoice(number)} />
        <VoiceStylePicker
          voice={voice}
          value={doc[`style${number}`]}
          onChange={style => change({ [`style${number}`]: style })}
        />
      </>
    );
  };
  return (
    <div className={`cx-column ${shared.settings}`}>
      <h4>模式</h4>
      <div className={styles.kinds}>
        {kinds.map(kind => (
          <button
            key={kind.label}
            type="button"
            className={styles.kind}
            aria-pressed={kind.dialog === dialog}
            onClick={() => change({ dialog: kind.dialog })}
          >
            {kind.label}
            <small>{kind.hint}</small>
          </button>
        ))}
      </div>
      {slot(1)}
      {dialog && slot(2)}
      {dialog && <p className="cx-note">以下三项由两枚音色共用（上游一次请求只有一份音频配置）</p>}
      <SeedSliders rates={doc} onChange={change} />
      <Button
        variant="ghost"
        size="sm"
        disabled={!(doc.pitchRate || doc.speechRate || doc.loudnessRate)}
        onClick={() => change({ pitchRate: 0, speechRate: 0, loudnessRate: 0 })}
      >
        重置
      </Button>
      <Switch
        label="生成字幕时间戳"
        checked={doc.enableSubtitle}
        onChange={enableSubtitle => change({ enableSubtitle })}
      />
    </div>
  );
}
