import { usePageOptions } from '../../shell/navigation';
import type { SpeechPageProps } from '../../shell/pages';
import { useSpeechDocument } from '../../stores/speechDocument';
import { cloneDocument } from '../sample/cloneSource';
import { VoiceEngines } from '../VoiceEngines';
import styles from '../voicePages.module.css';
import { QwenVoiceClonePanel } from './QwenVoiceClonePanel';
import { VoiceCloneStage } from './VoiceCloneStage';

/** Clones the user's voice, with the engine of his choice. */
export function ClonePage({ page, active }: SpeechPageProps) {
  const { engine, shownVoice } = useSpeechDocument(cloneDocument);
  usePageOptions(page, ({ voiceId }) => {
    if (voiceId) cloneDocument.change({ engine: 'qwen', shownVoice: voiceId });
  });
  return (
    <>
      <VoiceEngines
        aria-label="复刻引擎"
        value={engine}
        onChange={value => cloneDocument.change({ engine: value })}
      />
      {engine === 'qwen' ? (
        <QwenVoiceClonePanel
          active={active}
          selectedVoice={shownVoice ?? undefined}
          onVoiceCreated={() => {}}
          onVoiceSelect={voiceId => cloneDocument.change({ shownVoice: voiceId || null })}
        />
      ) : (
        <div className={styles.page}>
          <VoiceCloneStage active={active} submitNotice="豆包声音复刻接入中，暂不可提交" />
        </div>
      )}
    </>
  );
}
