import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import styles from './voicePages.module.css';

/** The engines that make voices on the user's wish. */
const engines = [
  { value: 'seed-audio', label: '豆包' },
  { value: 'qwen', label: '千问' },
] as const;

type VoiceEngine = (typeof engines)[number]['value'];

interface VoiceEnginesProps {
  'aria-label': string;
  value: VoiceEngine;
  onChange(engine: VoiceEngine): void;
}

export const VoiceEngines = (props: VoiceEnginesProps) => (
  <div className={styles.engines}>
    <SegmentedControl {...props} options={engines} />
  </div>
);
