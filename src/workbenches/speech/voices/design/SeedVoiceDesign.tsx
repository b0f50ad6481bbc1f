import { useState, useSyncExternalStore } from 'react';
import { getParloApiKey } from '@/account/apiConfig';
import { askToLogIn } from '@/account/login/askToLogIn';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { subscribeConfigs } from '@/platform/features/currentConfigs';
import shared from '../../engines/engines.module.css';
import { showSpeechPage } from '../../shell/navigation';
import { hasSpeechPage } from '../../shell/pages';
import { useSpeechDocument } from '../../stores/speechDocument';
import { useSpeechRun } from '../../stores/speechRun';
import { MadeSound } from '../MadeSound';
import styles from '../voicePages.module.css';
import { designDocument, designSeedVoice, seedDesignRun, seedParams, voiceSlot } from './designVoice';
import { VoiceDesignForm } from './VoiceDesignForm';
import { designModel, designQuote, noSlotText } from './voiceDesignRequest';

/** Designs a voice with the gateway's slot. */
export function SeedVoiceDesign({ active }: { active: boolean }) {
  const slot = useSyncExternalStore(subscribeConfigs, voiceSlot);
  const quote = designQuote(seedParams(useSpeechDocument(designDocument)));
  const { isGenerating, failure, result } = useSpeechRun(seedDesignRun);
  const [earlier] = useState(result);
  const submit = () => void (getParloApiKey() ? designSeedVoice() : askToLogIn('登录后才能设计音色。'));
  return (
    <div className={styles.page}>
      <VoiceDesignForm
        active={active}
        isCreating={isGenerating}
        onSubmit={submit}
        failure={failure}
        submitNotice={slot ? undefined : noSlotText}
        footNote={<PriceTag modelId={designModel} quote={quote} />}
      />
      {result && (
        <div className={styles.box}>
          <div className="cx-row cx-wrap">
            <strong>{result.isTraining ? '音色正在训练，完成后可用' : '音色已创建'}</strong>
            {!result.isTraining && hasSpeechPage('speech') && (
              <button
                type="button"
                className={`${styles.link} ${shared.end}`}
                onClick={() => showSpeechPage('speech', { voiceId: result.voiceId })}
              >
                使用音色去语音合成
              </button>
            )}
          </div>
          {result.audioUrl && <MadeSound audioUrl={result.audioUrl} isNew={result !== earlier} />}
        </div>
      )}
    </div>
  );
}
