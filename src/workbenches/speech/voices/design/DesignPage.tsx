import { showSpeechPage } from '../../shell/navigation';
import { hasSpeechPage, type SpeechPageProps } from '../../shell/pages';
import { useSpeechDocument } from '../../stores/speechDocument';
import { VoiceEngines } from '../VoiceEngines';
import { designDocument } from './designVoice';
import { QwenVoiceDesignPanel } from './QwenVoiceDesignPanel';
import { SeedVoiceDesign } from './SeedVoiceDesign';

/** Makes a voice of its description, with the engine of the user's choice. */
export function DesignPage({ active }: SpeechPageProps) {
  const engine = useSpeechDocument(designDocument, doc => doc.engine);
  return (
    <>
      <VoiceEngines
        aria-label="设计引擎"
        value={engine}
        onChange={value => designDocument.change({ engine: value })}
      />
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
