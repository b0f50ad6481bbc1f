/*
 * Collects what the user says about a node's result and hands it in to the plaza. The outer
 * component takes the node's work from the open canvas once, when it mounts; the inner one lays
 * the user's own edits over what the plaza holds of an earlier submission and checks the sum for
 * gaps. A complete form goes to the submission hook, and once that reports a created work, the
 * result view takes the form's place. Drafts are kept per place and kind, so what was written can
 * outlive the dialog.
 */
import { useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import type { WindowEvents } from '@/common/windowEvents';
import { useConsoleOptionSources } from '@/console/options/sources/optionSources';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { useDraft } from '@/kit/drafts';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { currentProject } from '@/projects/open/openProject';
import { nodeWork } from '@/projects/services';
import { serializeChain } from '../chain/serializeChain';
import { topicLimits, useMktClientConfig } from '../clientConfig';
import { analyseTopics } from '../topics';
import { CategoryField } from './CategoryField';
import { computeFormerHash } from './formerHash';
import { LeavingContent } from './LeavingContent';
import { PublishResult } from './PublishResult';
import styles from './publish.module.css';
import { publishKinds } from './publishCommands';
import { getSubmissionGaps, readableChain, type SubmissionForm, type SubmissionKind } from './submission';
import { readMktSubmission } from './submissionState';
import { submittedNode } from './submittedNode';
import { TopicChips } from './topics/TopicChips';
import { TopicEditor } from './topics/TopicEditor';
import { useEarlierWork } from './useEarlierWork';
import { type PublishedWork, useSubmission } from './useSubmission';

interface PublishDialogProps {
  /**
   * The node id is read at mounting only. A request for another node needs a fresh mount, or the
   * dialog goes on showing the first work.
   */
  request: WindowEvents['orvex_publish_node'];
  onClose(): void;
}

/**
 * Marks the label and enforces nothing: getSubmissionGaps decides what must be filled in.
 */
const Required = ({ name }: { name: string }) => (
  <>
    {name}
    <b>必填</b>
  </>
);

/** Offers a result of the canvas on the plaza. */
export function PublishDialog({ request: { nodeId, kind }, onClose }: PublishDialogProps) {
  // Read once: the work that the user sees here is the one that leaves, whatever happens on the canvas meanwhile.
  const [work] = useState((): PublishedWork => {
    // The chain and the former hash are both built from these two values, so they describe the
    // same state of the canvas.
    const { nodes, connections } = openDocument;
    const { mergedPrompts: prompts } = useConsoleOptionSources.getState();
    const projectId = currentProject()?.id;
    return {
      place: `${projectId}/${nodeId}`,
      earlier: readMktSubmission(openDocument.node(nodeId)?.data.mktSubmission),
      // Stays a function so that the hash is computed only when it is asked for. It still works on
      // the nodes and connections captured above.
      formerHash: () => computeFormerHash(nodeId, nodes, connections),
      nodes,
      chain: readableChain(serializeChain(nodeId, nodes, connections, { prompts, onlyConnected: true })),
      onSubmitted(mktSubmission) {
        // The project id is the one captured at mounting, so an answer that comes after a switch
        // of projects still goes to the right one. Without an open project there is no node to
        // land it on, and it is dropped.
        if (projectId) void nodeWork.landOutcome(submittedNode, { projectId, nodeId }, mktSubmission);
      },
    };
  });
  return <PublishWorkDialog work={work} kind={kind} onClose={onClose} />;
}

interface PublishWorkDialogProps {
  /** One and the same work as long as the dialog is open. */
  work: PublishedWork;
  /**
   * Is also part of the draft's key: a sale and a share of the same node keep separate texts.
   */
  kind: SubmissionKind;
  onClose(): void;
}

/** Hands a work in. What goes with it stands on the left, before anything has left. */
export function PublishWorkDialog({ work, kind, onClose }: PublishWorkDialogProps) {
  const { chain, nodes } = work;
  // A buyer's work becomes a new one.
  const earlier = useEarlierWork(work.earlier?.transferred ? undefined : work.earlier?.templateId);
  // Only what the user writes himself: the rest is what the plaza has now, whenever he comes back.
  const [written, write, settle] = useDraft<Partial<SubmissionForm>>(`publish/${work.place}/${kind}`, {});
  // Order matters here. The plaza's values come first and the user's edits override them, even
  // with an empty text: an authorNote of '' in the draft beats a note that the plaza still has.
  // The kind comes last, so no draft can change it.
  const form: SubmissionForm = {
    title: earlier.work?.title ?? '',
    categoryId: earlier.work?.category_id ?? null,
    authorNote: earlier.work?.author_note ?? '',
    intro: earlier.work?.intro ?? '',
    ...written,
    kind,
  };
  // Merges one field into the draft as it is at that moment. Fields that the user never touched
  // stay out of the draft and so keep following the plaza.
  const change = (patch: Partial<SubmissionForm>) => write(now => ({ ...now, ...patch }));
  const { created, error, isSubmitting, submit } = useSubmission(work, settle);
  // The editor, the chips and the check below share these limits, so they agree on which topics
  // are too many.
  const limits = topicLimits(useMktClientConfig());
  // Missing fields block the submission, whereas soft warnings are merely shown under the form.
  const { missing, softWarnings } = getSubmissionGaps(form);
  const hasTooManyTopics = analyseTopics(form.intro, limits).overLimit.length > 0;
  // Only switches the labels. That a sale needs a note and an introduction is decided in
  // getSubmissionGaps, so both places have to change together.
  const isSale = kind === 'sale';

  // Must stay below the hooks: React needs them to run in the same order on each render, and this
  // return comes into play midway through the dialog's life.
  if (created) return <PublishResult work={created} kind={kind} chain={chain} onClose={onClose} />;
  return (
    <Modal
      open
      width={860}
      title={publishKinds.find(one => one.kind === kind)?.label}
      initialFocus="input"
      keepsTexts
      onClose={onClose}
      footer={
        <>
          <span className={styles.missing}>{missing.length > 0 && `还差：${missing.join('、')}`}</span>
          <Button
            variant="secondary"
            onClick={() => {
              // During a submission the button means "go on in the background", so the draft is
              // left alone. The modal's own onClose doesn't settle it either, which is why texts
              // survive closing with Escape.
              if (!isSubmitting) settle();
              onClose();
            }}
          >
            {isSubmitting ? '在后台继续' : '取消'}
          </Button>
          <Button
            disabled={earlier.isReading || missing.length > 0 || hasTooManyTopics}
            loading={isSubmitting}
            onClick={() => submit(form)}
          >
            {isSubmitting ? '提交中…' : '提交审核'}
          </Button>
        </>
      }
    >
      <div className={styles.columns}>
        <LeavingContent chain={chain} nodes={nodes} kind={kind} />
        <div className={styles.form} inert={isSubmitting}>
          <Field label={<Required name="标题" />}>
            <TextField
              maxLength={60}
              placeholder="作品在广场上以标题展示"
              value={form.title}
              onChange={text => change({ title: text })}
            />
          </Field>
          <Field label={<Required name="分类" />}>
            <CategoryField value={form.categoryId} onChange={categoryId => change({ categoryId })} />
          </Field>
          <Field label={isSale ? <Required name="作者寄语" /> : '作者寄语（选填）'}>
            <TextArea rows={2} value={form.authorNote} onChange={authorNote => change({ authorNote })} />
          </Field>
          <Field label={isSale ? <Required name="项目介绍" /> : '项目介绍（选填）'}>
            <TopicEditor
              value={form.intro}
              onChange={intro => change({ intro })}
              limits={limits}
              placeholder="说说这件作品；输入 #话题 方便别人找到它"
            />
          </Field>
          <TopicChips value={form.intro} onChange={intro => change({ intro })} limits={limits} />
          {softWarnings.map(warning => (
            <p key={String(warning)} className={styles.note}>
              {warning}
            </p>
          ))}
          {(error ?? earlier.error) && (
            <Banner variant="err" onRetry={error ? undefined : earlier.reload}>
              {error ?? earlier.error}
            </Banner>
          )}
        </div>
      </div>
    </Modal>
  );
}
