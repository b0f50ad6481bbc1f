import { useRef, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import form from '@/library/form.module.css';
import type { PromptEntry } from '@/storage/library/promptLibrary';
import { marketChanges } from '../changes';
import { topicLimits, useMktClientConfig } from '../clientConfig';
import { TopicChips } from '../publish/topics/TopicChips';
import { TopicEditor } from '../publish/topics/TopicEditor';
import { useEarlierWork } from '../publish/useEarlierWork';
import { analyseTopics } from '../topics';
import styles from './prompts.module.css';
import { sharePrompt } from './usePrompts';

/** Shares a prompt with everybody, or hands one in again that was rejected. */
export function SharePromptDialog({ entry, onClose }: { entry: PromptEntry; onClose(): void }) {
  const isAgain = Boolean(entry.sharedTemplateId);
  const earlier = useEarlierWork(entry.sharedTemplateId);
  const [written, write] = useState<{ title?: string; intro?: string }>({});
  const { title = entry.title.trim() || (earlier.work?.title ?? ''), intro = earlier.work?.intro ?? '' } =
    written;
  const [titleError, setTitleError] = useState<string>();
  const [error, setError] = useState<string>();
  const [isSending, setSending] = useState(false);
  const titleField = useRef<HTMLInputElement>(null);
  const limits = topicLimits(useMktClientConfig());

  async function send() {
    if (!title.trim()) {
      setTitleError('请填写标题，作品在广场上以标题展示');
      titleField.current?.focus();
      return;
    }
    setSending(true);
    setError(undefined);
    try {
      const { review_status: status } = await sharePrompt(entry, {
        title: title.trim(),
        intro: intro.trim(),
      });
      toast.success(status === 'approved' ? '已通过审核并上架' : '已提交审核');
      marketChanges.call();
      onClose();
    } catch (failure) {
      setError(errorMessage(failure, isAgain ? '重新提交失败，请重试' : '分享失败，请重试'));
      setSending(false);
    }
  }

  return (
    <Modal
      open
      width={520}
      title={isAgain ? '重新提交审核' : '分享到创作广场'}
      onClose={() => isSending || onClose()}
      footer={
        <>
          <Button variant="secondary" disabled={isSending} onClick={onClose}>
            取消
          </Button>
          <Button
            loading={isSending}
            disabled={earlier.isReading || analyseTopics(intro, limits).overLimit.length > 0}
            onClick={send}
          >
            {isAgain ? '重新提交' : '提交审核'}
          </Button>
        </>
      }
    >
      <div className={form.form}>
        <span className={form.note}>
          免费分享 · 他人使用你的提示词生成时，你可得额度返佣（平台额度，非现金）
        </span>
        <Field label="标题">
          <TextField
            ref={titleField}
            maxLength={60}
            value={title}
            error={titleError}
            onChange={text => {
              write({ ...written, title: text });
              setTitleError(undefined);
            }}
          />
        </Field>
        <Field label="项目介绍（选填）">
          <TopicEditor
            value={intro}
            onChange={text => write({ ...written, intro: text })}
            limits={limits}
            placeholder="展示在广场作品详情页，说说这条提示词的用途和效果；输入 #话题 方便别人找到它"
          />
        </Field>
        <TopicChips value={intro} onChange={text => write({ ...written, intro: text })} limits={limits} />
        {isAgain && <span className={form.note}>话题写在正文里：改动正文会同时改动本作品的话题。</span>}
        <Field label="正文（只读，要改请回列表里改）" isGroup>
          <p className={styles.text}>{entry.body}</p>
        </Field>
        {(error ?? earlier.error) && (
          <Banner variant="err" onRetry={error ? undefined : earlier.reload}>
            {error ?? earlier.error}
          </Banner>
        )}
      </div>
    </Modal>
  );
}
