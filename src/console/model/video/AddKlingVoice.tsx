/*
 * Adds a voice by typed id, or has one made from a sound file or a video. Typed ids are parsed and
 * handed up at once; the other two ways first go through whatLacks, then createKlingVoice, and
 * report the new id when it is there. The texts live in a draft, while the file and the phase are
 * plain component state. In any phase but 'idle' the fields are disabled.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { Tabs } from '@/kit/controls/Tabs';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { useDraft } from '@/kit/drafts';
import { Field, Note } from '../controls/fields';
import styles from '../controls/fields.module.css';
import { createKlingVoice, parseVoiceIds } from './klingVoiceList';

const ways = [
  { value: 'manual', label: '输入 ID' },
  { value: 'file', label: '用音频创建' },
  { value: 'video', label: '用视频创建' },
] as const;

/**
 * Derived from the tabs, so a tab and its way can't drift apart.
 */
type Way = (typeof ways)[number]['value'];

const noTexts = { typedIds: '', name: '', videoId: '' };

/**
 * Returns the first obstacle, or undefined when the order can go out. It is called for the two
 * creating ways only, so whatever isn't 'file' is checked as a video.
 */
function whatLacks(
  way: Way,
  { name, videoId }: typeof noTexts,
  file: File | undefined,
  apiKey: string,
): string | undefined {
  if (!apiKey) return '请先在「设置 › 旧版 API」中填写 API Key';
  if (!name.trim()) return '请输入音色名称';
  if (way === 'file') return file ? undefined : '请选择音频文件';
  return videoId.trim() ? undefined : '请输入视频 ID';
}

interface AddKlingVoiceProps {
  apiKey: string;
  /**
   * The manager puts these ids in place of the whole choice, whereas a created id is added to it.
   */
  onTyped(ids: string[]): void;
  onCreated(id: string): void;
}

/** The three ways to a voice that the list doesn't have. */
export function AddKlingVoice({ apiKey, onTyped, onCreated }: AddKlingVoiceProps) {
  const [way, setWay] = useState<Way>('manual');
  const [form, setForm, settle] = useDraft('kling-voice', noTexts);
  const [file, setFile] = useState<File>();
  const [phase, setPhase] = useState<'idle' | 'sending' | 'processing'>('idle');
  const [error, setError] = useState<string>();
  // Builds on the form of this render, so changes that belong together must go into one call.
  const edit = (change: Partial<typeof form>) => setForm({ ...form, ...change });

  function addTyped() {
    const parsed = parseVoiceIds(form.typedIds);
    if ('error' in parsed) return setError(parsed.error);
    setError(undefined);
    // Clears the ids alone; a name or video id typed on another tab stays.
    edit({ typedIds: '' });
    onTyped(parsed.ids);
    toast.success(`已添加 ${parsed.ids.length} 个音色，请点击「确定」按钮保存`);
  }

  async function create() {
    const lack = whatLacks(way, form, file, apiKey);
    // With nothing lacking this sets undefined, which also removes the message of an earlier try.
    setError(lack);
    if (lack) return;
    setPhase('sending');
    // Only the source of the current tab is sent, even if the other one has been filled in as
    // well.
    const source = way === 'file' ? { audioFile: file } : { videoId: form.videoId.trim() };
    const order = { apiKey, voiceName: form.name.trim(), ...source };
    // Needs no try, since failures come back as an error field. The callback runs only if the
    // service answers with a task to wait for.
    const created = await createKlingVoice(order, () => setPhase('processing'));
    // Comes before the check for an error, or a failed order would leave the fields disabled.
    setPhase('idle');
    if ('error' in created) return setError(created.error);
    // Reached on success alone, so after a failure the texts and the file are still there for
    // another try.
    settle();
    setFile(undefined);
    onCreated(created.id);
    toast.success(created.message, 5000);
  }

  const textField = (field: 'typedIds' | 'name' | 'videoId', label: string) => (
    <TextField
      aria-label={label}
      placeholder={label}
      value={form[field]}
      onChange={text => edit({ [field]: text })}
    />
  );
  return (
    <>
      <Field disabled={phase !== 'idle'}>
        <Tabs value={way} tabs={ways} onChange={setWay} />
        <div className={styles.columns}>
          {way === 'manual'
            ? textField('typedIds', '音色 ID，两个用英文逗号分隔')
            : textField('name', '音色名称')}
          {way === 'video' && textField('videoId', '视频 ID')}
          {way === 'file' && (
            <FileButton variant="secondary" accept="audio/*" title={file?.name} onChoose={setFile}>
              {file ? '已选音频' : '选择音频'}
            </FileButton>
          )}
          <Button
            variant="secondary"
            loading={phase !== 'idle'}
            onClick={way === 'manual' ? addTyped : create}
          >
            {way === 'manual' ? '添加' : '创建'}
          </Button>
        </div>
      </Field>
      {phase === 'processing' && <Note>⏳ 音色正在处理中，请稍候...</Note>}
      {error && <Note tone="warn">{error}</Note>}
    </>
  );
}
