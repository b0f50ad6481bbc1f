/*
 * Loads a refused work, lets the user edit its texts and category, and submits it for review
 * again. The outer dialog shows the loading or its failure until loadWork has an answer, then
 * mounts the form, which copies the answer into its own state. After sending, the dialog closes,
 * stays open to name the topics that were turned down, or shows the failure. Listeners of
 * marketChanges are told after an attempt, failed or not, since the work may have changed either
 * way.
 */
import { useCallback, useState } from 'react';
import { useLoader } from '@/account/useLoader';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { marketChanges } from '../../changes';
import { topicLimits, useMktClientConfig } from '../../clientConfig';
import { usePlazaCatalogue } from '../../plaza/browse/usePlazaCatalogue';
import { CategoryField } from '../../publish/CategoryField';
import { TopicEditor } from '../../publish/topics/TopicEditor';
import type { MktWorkDetail } from '../../records';
import { fetchWorkDetail } from '../../requests/browse';
import { fetchGatedContent } from '../../requests/content';
import { resubmitWork } from '../../requests/publish';
import { analyseTopics } from '../../topics';
import styles from './hub.module.css';

interface ResubmitDialogProps {
  templateId: string;
  onClose(): void;
}

/**
 * The detail must come first, as its mode decides whether a prompt is needed. When it carries no
 * prompt text, a prompt work asks for its gated content and other works get an empty string. A
 * failure of either request fails the load.
 */
async function loadWork(id: string) {
  const detail = await fetchWorkDetail(id);
  const isPrompt = detail.mode === 'prompt';
  const promptText = detail.prompt_text ?? (isPrompt ? (await fetchGatedContent(id)).promptText : '');
  return { detail, promptText };
}

/** Changes a refused work, and hands it in again. */
export function ResubmitDialog({ templateId, onClose }: ResubmitDialogProps) {
  // useCallback keeps one function per templateId, so that the loader isn't handed a new one at
  // every render.
  const work = useLoader(useCallback(() => loadWork(templateId), [templateId]));
  if (work.data) return <ResubmitForm {...work.data} onClose={onClose} />;
  return (
    <Modal open sub onClose={onClose} title="重新上传" width={560}>
      {work.loading ? (
        <EmptyState icon={<Spinner />} title="加载中…" />
      ) : (
        <EmptyState title={errorMessage(work.error, '作品加载失败')} onRetry={work.reload} />
      )}
    </Modal>
  );
}

interface ResubmitFormProps {
  detail: MktWorkDetail;
  promptText: string;
  onClose(): void;
}

function ResubmitForm({ detail, promptText, onClose }: ResubmitFormProps) {
  const isPrompt = detail.mode === 'prompt';
  // The initial values are read at the first render only, so a later change of detail doesn't
  // overwrite what has been typed.
  const [form, setForm] = useState({
    title: detail.title,
    category: detail.category_id ?? null,
    type: detail.type_id ?? undefined,
    intro: detail.intro ?? '',
    authorNote: detail.author_note ?? '',
    note: '',
    prompt: promptText,
  });
  const [isSending, setSending] = useState(false);
  const [failure, setFailure] = useState<string>();
  const [rejectedTopics, setRejectedTopics] = useState<string[]>();
  const { types } = usePlazaCatalogue({ withTypes: isPrompt });
  // Builds on the form of the current render: fields that change together must go in one patch, or
  // the last call wins.
  const change = (patch: Partial<typeof form>) => setForm({ ...form, ...patch });
  const limits = topicLimits(useMktClientConfig());
  const isSold = detail.listing_kind !== 'free';
  // A free image work needs a title and a category; a free prompt work needs a title, prompt text
  // and a type, but no category. Works that aren't free also need the intro and the author's note.
  // Blanks alone don't count, and one topic over the limits blocks sending.
  const isComplete =
    Boolean(form.title.trim() && (isPrompt || form.category)) &&
    (!isPrompt || Boolean(form.prompt.trim() && form.type)) &&
    (!isSold || Boolean(form.intro.trim() && form.authorNote.trim())) &&
    analyseTopics(form.intro, limits).overLimit.length === 0;

  async function send() {
    if (!isComplete || isSending) return;
    setSending(true);
    setFailure(undefined);
    try {
      // A missing list of rejected names counts as none. The prompt key is left out for works of
      // other modes, since spreading false adds nothing, and a blank note goes as null.
      const { rejected_tag_names: rejected = [] } = await resubmitWork(detail.id, {
        title: form.title.trim(),
        category_id: form.category,
        type_id: isPrompt ? (form.type ?? null) : null,
        intro: form.intro.trim(),
        author_note: form.authorNote.trim(),
        resubmit_note: form.note.trim() || null,
        ...(isPrompt && { prompt: form.prompt.trim() }),
      });
      marketChanges.call();
      if (rejected.length === 0) return onClose();
      // With topics turned down the dialog stays open, and the footer changes to a single closing
      // button, so this form can't send the work a second time.
      setRejectedTopics(rejected);
    } catch (error) {
      // If only the answer was lost, the work waits for its review already.
      const current = await fetchWorkDetail(detail.id).catch(() => undefined);
      marketChanges.call();
      // A work that is pending again has arrived, so the error is dropped. If this second reading
      // fails too, current is undefined and the first error shows.
      if (current?.review_status === 'pending') return onClose();
      setFailure(errorMessage(error, '重新提交失败，请稍后重试'));
    }
    setSending(false);
  }

  const footer = rejectedTopics ? (
    <Button onClick={onClose}>知道了</Button>
  ) : (
    <>
      <Button variant="ghost" onClick={onClose}>
        取消
      </Button>
      <Button disabled={!isComplete} loading={isSending} onClick={send}>
        重新提交审核
      </Button>
    </>
  );
  return (
    <Modal open sub onClose={onClose} title={`重新上传「${detail.title}」`} width={560} footer={footer}>
      <div className="cx-stack cx-apart">
        {detail.reject_reason && <Banner variant="warn">上次未通过：{detail.reject_reason}</Banner>}
        <Field label="标题">
          <TextField value={form.title} onChange={title => change({ title })} />
        </Field>
        <div className={styles.pair}>
          <Field label="分类">
            <CategoryField value={form.category} onChange={category => change({ category })} />
          </Field>
          {isPrompt && (
            <Field label="提示词类型">
              <Select
                value={form.type === undefined ? undefined : String(form.type)}
                options={types.map(({ id, name }) => ({ value: String(id), label: name }))}
                onChange={id => change({ type: Number(id) })}
              />
            </Field>
          )}
        </div>
        {isPrompt && (
          <Field label="提示词">
            <TextArea rows={5} value={form.prompt} onChange={prompt => change({ prompt })} />
          </Field>
        )}
        <Field label={`项目介绍${isSold ? '' : '（选填）'}`}>
          <TopicEditor value={form.intro} onChange={intro => change({ intro })} limits={limits} />
        </Field>
        <Field label={`作者寄语${isSold ? '' : '（选填）'}`}>
          <TextArea rows={2} value={form.authorNote} onChange={authorNote => change({ authorNote })} />
        </Field>
        <Field label="给审核的留言（选填）">
          <TextField value={form.note} onChange={note => change({ note })} />
        </Field>
        {rejectedTopics && (
          <Banner variant="warn">已重新提交。这些话题没有被采纳：{rejectedTopics.join('、')}</Banner>
        )}
        {failure && <Banner variant="err">{failure}</Banner>}
      </div>
    </Modal>
  );
}
