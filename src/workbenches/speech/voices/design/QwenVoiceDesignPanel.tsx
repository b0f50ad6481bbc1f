import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useAuthState } from '@/account/authState';
import { askToLogIn } from '@/account/login/askToLogIn';
import { Field } from '@/kit/controls/Field';
import { IconButton } from '@/kit/controls/IconButton';
import { plainName } from '@/kit/controls/limitedText';
import { TextField } from '@/kit/controls/TextField';
import { Select } from '@/kit/overlays/Select';
import { EmptyState } from '@/kit/status/EmptyState';
import shared from '../../engines/engines.module.css';
import { SpeechErrorPanel } from '../../failure/SpeechErrorPanel';
import { useDashScopeKey } from '../../shell/dashScopeKey';
import { useSpeechDocument } from '../../stores/speechDocument';
import { useSpeechRun } from '../../stores/speechRun';
import type { VoicePanelProps } from '../clone/QwenVoiceClonePanel';
import { DashScopeKeyBanner } from '../DashScopeKeyBanner';
import { voiceLanguages } from '../languages';
import { MadeSound } from '../MadeSound';
import { useMadeVoices } from '../madeVoices';
import { VoiceListHead } from '../VoiceListHead';
import styles from '../voicePages.module.css';
import { designDocument, designQwenVoice, qwenDesignRun } from './designVoice';
import { VoiceDesignForm } from './VoiceDesignForm';

const mostNameCharacters = 16;

function NameAndLanguage() {
  const { customName, language } = useSpeechDocument(designDocument);
  const setName = (customName: string) => designDocument.change({ customName });
  return (
    <>
      <Field label="自定义名称 （英文/数字/下划线，最多 16 字符；留空自动生成）">
        <TextField
          value={customName}
          placeholder="my_voice_name"
          onChange={setName}
          {...plainName(mostNameCharacters, setName)}
        />
      </Field>
      <Field label="语言">
        <Select
          value={language}
          options={voiceLanguages}
          onChange={value => designDocument.change({ language: value })}
        />
      </Field>
    </>
  );
}

interface QwenVoiceDesignPanelProps extends Omit<VoicePanelProps, 'onVoiceSelect'> {
  /** Missing where a voice can't be used. */
  onVoiceSelect?(voiceId: string): void;
}

/** Designs voices with Qwen, and keeps them. */
export function QwenVoiceDesignPanel(props: QwenVoiceDesignPanelProps) {
  const { active, selectedVoice, onVoiceCreated, onVoiceSelect } = props;
  const apiKey = useDashScopeKey();
  const { isGenerating, failure, result } = useSpeechRun(qwenDesignRun);
  const [earlier] = useState(result);
  const made = useMadeVoices('qwen-voice-design', isGenerating);
  const { voices, isLoading, load, remove } = made;

  async function submit() {
    if (!useAuthState.getState().isAuthenticated) return askToLogIn('登录后才能设计音色。');
    const knownIds = isLoading || made.failure ? undefined : voices.map(({ voice }) => voice);
    const voiceId = await designQwenVoice({ apiKey, knownIds });
    if (voiceId) onVoiceCreated(voiceId);
  }
  async function removeVoice(voiceId: string) {
    if ((await remove(voiceId)) && voiceId === result?.voiceId) qwenDesignRun.show(null);
  }
  return (
    <div className={styles.page}>
      <DashScopeKeyBanner />
      <VoiceDesignForm
        active={active}
        isCreating={isGenerating}
        onSubmit={() => void submit()}
        failure={failure}
        submitNotice={apiKey ? undefined : '请先配置 API Key'}
        extraFields={<NameAndLanguage />}
        footNote={
          <>
            0.2 元 / 个；开通后90天内，可享10次免费创建机会
            <br />
            音色一年未使用将自动删除
          </>
        }
      />
      {result && (
        <div className={styles.box}>
          <strong>音色已创建</strong>
          {result.audioUrl && <MadeSound audioUrl={result.audioUrl} isNew={result !== earlier} />}
          <span className="cx-cut cx-note">音色ID: {result.voiceId}</span>
        </div>
      )}
      <section aria-label="已创建的音色">
        <VoiceListHead title="已创建的音色" isLoading={isLoading} onRefresh={load} />
        <SpeechErrorPanel failure={made.failure} onRetry={load} />
        {voices.length === 0 && !made.failure && <EmptyState size="sm" title="还没有创建任何音色" />}
        <div className={styles.cards}>
          {voices.map(({ voice, voice_prompt, gmt_create }) => (
            <div
              key={voice}
              className={`cx-frame cx-choice ${styles.card}`}
              data-selected={voice === selectedVoice}
            >
              <button
                type="button"
                className={styles.choose}
                aria-pressed={voice === selectedVoice}
                disabled={!onVoiceSelect}
                onClick={() => onVoiceSelect?.(voice)}
              >
                {voice}
              </button>
              {voice_prompt && (
                <span className="cx-cut cx-note" title={voice_prompt}>
                  {voice_prompt}
                </span>
              )}
              <div className="cx-row cx-wrap">
                <span className="cx-cut cx-note">创建时间: {gmt_create}</span>
                <IconButton
                  size="sm"
                  className={shared.end}
                  label="删除"
                  title="删除"
                  onClick={() => removeVoice(voice)}
                >
                  <Trash2 />
                </IconButton>
              </div>
            </div>
          ))}
        </div>
      </section>
    </div>
  );
}
