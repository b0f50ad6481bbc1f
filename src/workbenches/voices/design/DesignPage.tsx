import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { showSpeechPage } from '../../speech/shell/navigation';
import { hasSpeechPage, type SpeechPageProps } from '../../speech/shell/pages';
import { useSpeechDocument } from '../../speech/stores/speechDocument';
import { voiceEngines } from '../engines';
import styles from '../voicePages.module.css';
import { designDocument } from './designVoice';
import { QwenVoiceDesignPanel } from './QwenVoiceDesignPanel';
import { SeedVoiceDesign } from './SeedVoiceDesign';

/** Makes a voice of its description, with the engine of the user's choice. */
export function DesignPage({ active }: SpeechPageProps) {
  const engine = useSpeechDocument(designDocument, doc => doc.engine);
  return (
    <>
      <div className={styles.engines}>
        <SegmentedControl
          aria-label="设计引擎"
          value={engine}
          options={voiceEngines}
          onChange={value => designDocument.change({ engine: value })}
        />
      </div>
      {engine === 'seed-audio' ? (
        <SeedVoiceDesign active={active} />
      ) : (
        <QwenVoiceDesignPanel
          active={active}
          selectedVoice={undefined}
          onVoiceCreated={() => {}}
          onVoiceSelect={
            hasSpeechPage('speech') ? voiceId => showSpeechPage('speech', { voiceId }) : undefined
          }
        />
      )}
    </>
  );
}
