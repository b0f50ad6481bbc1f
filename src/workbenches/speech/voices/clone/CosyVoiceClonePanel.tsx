import { AudioLines, Copy, Trash2, Upload } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { FileButton } from '@/kit/controls/FileButton';
import { IconButton } from '@/kit/controls/IconButton';
import { plainName } from '@/kit/controls/limitedText';
import { TextField } from '@/kit/controls/TextField';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { toast } from '@/kit/dialogs/toast';
import { Select } from '@/kit/overlays/Select';
import { Badge } from '@/kit/status/Badge';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import { cosyVoiceProvider } from '@/models/providers/registry';
import type { MadeCosyVoice } from '@/models/speech/cosyVoiceTts';
import shared from '../../engines/engines.module.css';
import { SpeechErrorPanel } from '../../failure/SpeechErrorPanel';
import { useSpeechDocument } from '../../stores/speechDocument';
import { useSpeechRun } from '../../stores/speechRun';
import { DashScopeKeyBanner } from '../DashScopeKeyBanner';
import { deleteMadeVoice, useServiceVoices } from '../madeVoices';
import { VoiceListHead } from '../VoiceListHead';
import styles from '../voicePages.module.css';
import {
  type CosyVoiceModel,
  checkCosySample,
  cloneCosyVoice,
  cloneName,
  cosyCloneDocument,
  cosyCloneRun,
  isCloneVoice,
  isRefused,
  isReviewed,
  listCosyClones,
  proposePrefix,
} from './cosyClone';
import type { VoicePanelProps } from './QwenVoiceClonePanel';
import { acceptedSamples } from './sampleRules';

const languages = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: '英语' },
  { value: 'zh-yue', label: '粤语' },
  { value: 'ja', label: '日语' },
  { value: 'ko', label: '韩语' },
];

const modelNames = { 'cosyvoice-v3-plus': 'V3 Plus', 'cosyvoice-v3-flash': 'V3 Flash' };
const steps = { idle: '克隆音色', uploading: '上传中...', cloning: '克隆中...' };
const reviewPauseMs = 4000;

const setPrefix = (prefix: string) => cosyCloneDocument.change({ prefix });

interface CosyVoiceClonePanelProps extends VoicePanelProps {
  /** The voices are made for it, and speak with no other. */
  model: CosyVoiceModel;
}

/** Clones a voice from a file with CosyVoice, and keeps the model's clones. */
export function CosyVoiceClonePanel(props: CosyVoiceClonePanelProps) {
  const { model, active, selectedVoice, onVoiceCreated, onVoiceSelect } = props;
  const {
    apiKey,
    voices,
    isLoading,
    failure: listFailure,
    load,
  } = useServiceVoices(listCosyClones, 'voice-clone');
  const { failure } = useSpeechRun(cosyCloneRun);
  const underReview = useSpeechDocument(cosyCloneDocument, doc => doc.underReview);
  const own = voices.filter(({ voice }) => isCloneVoice(voice, model));
  const isWaiting = own.some(voice => !isReviewed(voice) && !isRefused(voice));

  const take = useEffectEvent(({ voiceId, insteadOf }: NonNullable<typeof underReview>) => {
    cosyCloneDocument.change({ underReview: null });
    // While the panel was closed, the user may have chosen another voice.
    if (selectedVoice === insteadOf) onVoiceCreated(voiceId);
    toast.success(`新音色「${cloneName(voiceId)}」已通过审核，可以使用了`);
  });
  const isNewOneReady = own.some(voice => voice.voice === underReview?.voiceId && isReviewed(voice));
  useEffect(() => {
    if (active && underReview && isNewOneReady) take(underReview);
  }, [active, underReview, isNewOneReady]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each list that still has such a voice starts the next wait
  useEffect(() => {
    if (!active || !isWaiting) return;
    const timer = setTimeout(load, reviewPauseMs);
    return () => clearTimeout(timer);
  }, [active, isWaiting, voices, load]);

  async function clone() {
    await cloneCosyVoice(model, apiKey, selectedVoice);
    void load();
  }
  async function remove(voiceId: string) {
    const isGone = await deleteMadeVoice(voiceId, () => cosyVoiceProvider.deleteVoice(voiceId, apiKey));
    if (!isGone) return;
    void load();
    if (voiceId === selectedVoice) onVoiceSelect('');
  }
  function select(voice: MadeCosyVoice) {
    if (isReviewed(voice)) onVoiceSelect(voice.voice);
    else if (isRefused(voice)) toast.warning('音色没有通过审核，不能使用。请换一段音频重新复刻');
    else toast.info('音色还在审核，通过后即可使用');
  }
  return (
    <div className={styles.page}>
      <DashScopeKeyBanner />
      <CloneForm failure={failure} hasKey={Boolean(apiKey)} onClone={clone} />
      <section aria-label="已克隆的音色">
        <VoiceListHead
          title={`已克隆的音色（${modelNames[model]}）`}
          isLoading={isLoading}
          onRefresh={load}
        />
        <SpeechErrorPanel failure={listFailure} onRetry={load} />
        {own.length === 0 && !listFailure && (
          <EmptyState size="sm" title="还没有克隆任何音色" hint="使用上方表单创建您的第一个音色" />
        )}
        <div className="cx-stack cx-apart">
          {own.map(voice => (
            <ClonedRow
              key={voice.voice}
              voice={voice}
              isSelected={voice.voice === selectedVoice}
              onSelect={() => select(voice)}
              onDelete={() => remove(voice.voice)}
            />
          ))}
        </div>
      </section>
    </div>
  );
}

function CloneForm({
  failure,
  hasKey,
  onClone,
}: {
  failure: Parameters<typeof SpeechErrorPanel>[0]['failure'];
  hasKey: boolean;
  onClone(): void;
}) {
  const { file, prefix, language, step } = useSpeechDocument(cosyCloneDocument);
  const { isGenerating } = useSpeechRun(cosyCloneRun);
  const [problem, setProblem] = useState<string>();
  function choose(chosen: File) {
    const found = checkCosySample(chosen);
    setProblem(found);
    if (!found) cosyCloneDocument.change({ file: chosen, prefix: proposePrefix(chosen.name) });
  }
  function order() {
    // The problem of a file that was refused says nothing of this one.
    setProblem(undefined);
    onClone();
  }
  return (
    <>
      <strong>创建新音色（声音复刻）</strong>
      <Field label="选择参考音频文件 *" isGroup>
        <FileButton
          accept={acceptedSamples}
          iconLeft={<Upload size={14} />}
          disabled={isGenerating}
          onChoose={choose}
        >
          {file?.name ?? '点击选择音频文件'}
        </FileButton>
        <span className="cx-note">
          {file ? `${(file.size / 1024 / 1024).toFixed(2)} MB` : '支持 WAV、MP3、M4A 格式，最大 10MB'}
        </span>
      </Field>
      <Banner variant="info">
        音频要求（官方标准）
        <br />
        文件大小：≤ 10 MB · 音频时长：推荐 10~20 秒，最长 60 秒
        <br />
        支持格式：WAV (16bit)、MP3、M4A · 采样率：≥ 16 kHz，内容清晰无噪音
      </Banner>
      <Field label="音色前缀 *">
        <TextField
          value={prefix}
          placeholder="my_voice_01"
          onChange={setPrefix}
          {...plainName(10, setPrefix)}
        />
        <span className="cx-note">字母或数字开头，最多10字符</span>
      </Field>
      <Field label="语言提示（可选）">
        <Select
          value={language}
          options={languages}
          onChange={value => cosyCloneDocument.change({ language: value })}
        />
      </Field>
      <SpeechErrorPanel failure={problem ? { title: problem } : failure} onRetry={order} />
      <Button loading={isGenerating} disabled={!file || !prefix || !hasKey} onClick={order}>
        {steps[step]}
      </Button>
      <Banner variant="warn">
        重要提示
        <br />
        CosyVoice 使用阿里云付费 API，请确保账户有足够额度
      </Banner>
    </>
  );
}

function ClonedRow({
  voice,
  isSelected,
  onSelect,
  onDelete,
}: {
  voice: MadeCosyVoice;
  isSelected: boolean;
  onSelect(): void;
  onDelete(): void;
}) {
  const facts = [voice.voice_prompt, voice.language, voice.gmt_create].filter(Boolean).join(' · ');
  return (
    <div className={`cx-frame cx-choice ${styles.card}`} data-selected={isSelected}>
      <button
        type="button"
        className={`${styles.choose} ${styles.id}`}
        aria-pressed={isSelected}
        onClick={onSelect}
      >
        <AudioLines size={14} aria-hidden /> {voice.voice}
      </button>
      <div className="cx-row cx-wrap">
        <span className="cx-cut cx-note">{facts}</span>
        {!isReviewed(voice) && (
          <Badge tone="status" status="info">
            {isRefused(voice) ? '未通过审核' : '审核中'}
          </Badge>
        )}
        <span className={shared.end} />
        <IconButton
          size="sm"
          label="复制 voice_id"
          title="复制 voice_id"
          onClick={() => copyWithToast(voice.voice, '已复制')}
        >
          <Copy />
        </IconButton>
        <IconButton size="sm" label="删除" title="删除" onClick={onDelete}>
          <Trash2 />
        </IconButton>
      </div>
    </div>
  );
}
