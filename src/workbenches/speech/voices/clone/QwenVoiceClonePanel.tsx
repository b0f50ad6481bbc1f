import { useAuthState } from '@/account/authState';
import { askToLogIn } from '@/account/login/askToLogIn';
import { useDashScopeKey } from '../../shell/dashScopeKey';
import { useSpeechDocument } from '../../stores/speechDocument';
import { useSpeechRun } from '../../stores/speechRun';
import { DashScopeKeyBanner } from '../DashScopeKeyBanner';
import { useMadeVoices } from '../madeVoices';
import { type CloneSource, cloneDocument } from '../sample/cloneSource';
import { useApplyVoiceListener } from '../useApplyVoiceListener';
import styles from '../voicePages.module.css';
import { ClonedVoiceList } from './ClonedVoiceList';
import { ClonedVoiceResult } from './ClonedVoiceResult';
import { cloneRun, cloneVoice } from './cloneVoice';
import { VoiceCloneStage } from './VoiceCloneStage';

export interface VoicePanelProps {
  /** Whether the panel is on screen. */
  active: boolean;
  selectedVoice: string | undefined;
  onVoiceCreated(voiceId: string): void;
  /** An empty id: the selected voice was deleted. */
  onVoiceSelect(voiceId: string): void;
}

const isClonedVoice = (voiceId: string) => voiceId.startsWith('qwen-tts-vc-');

/** Clones the user's voice with Qwen, and keeps the clones. */
export function QwenVoiceClonePanel({
  active,
  selectedVoice,
  onVoiceCreated,
  onVoiceSelect,
}: VoicePanelProps) {
  const apiKey = useDashScopeKey();
  const { isGenerating, failure } = useSpeechRun(cloneRun);
  const cloned = useMadeVoices('qwen-voice-enrollment', isGenerating);
  const shownVoice = useSpeechDocument(cloneDocument, doc => doc.shownVoice);
  const show = (voiceId: string | null) => cloneDocument.change({ shownVoice: voiceId });

  useApplyVoiceListener(active, isClonedVoice, voiceId => {
    show(voiceId);
    onVoiceSelect(voiceId);
  });

  async function clone(source: CloneSource) {
    if (!useAuthState.getState().isAuthenticated) return askToLogIn('登录后才能复刻声音。');
    if (!apiKey) return cloneRun.fail('请先配置 API Key');
    const voiceId = await cloneVoice(source, apiKey);
    if (voiceId) onVoiceCreated(voiceId);
  }
  return (
    <div className={styles.page}>
      <DashScopeKeyBanner />
      {shownVoice ? (
        <ClonedVoiceResult
          voiceId={shownVoice}
          voiceIds={[...new Set([shownVoice, ...cloned.voices.map(({ voice }) => voice)])]}
          onSwitchVoice={show}
          onNamed={cloned.load}
          onBack={() => {
            // A sample that isn't cloned yet stays.
            if (cloneRun.read().result?.sample === cloneDocument.read().source?.blob)
              cloneDocument.change({ source: null });
            cloneRun.show(null);
            show(null);
          }}
        />
      ) : (
        <VoiceCloneStage
          active={active}
          cloning={isGenerating}
          failure={failure}
          onClone={apiKey ? clone : undefined}
        />
      )}
      <ClonedVoiceList
        {...cloned}
        active={active}
        selectedVoice={selectedVoice}
        onVoiceSelect={onVoiceSelect}
        onVoiceDeleted={voiceId => voiceId === cloneDocument.read().shownVoice && show(null)}
      />
    </div>
  );
}
