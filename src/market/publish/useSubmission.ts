import { useEffect, useRef, useState } from 'react';
import type { CanvasNode } from '@/canvas/model/records';
import { errorCode } from '@/common/errors';
import { chooseDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { humanizeErrorText } from '@/models/errors/errorText';
import { followFetchedMedia } from '../chain/chainMedia';
import type { RecipeChain } from '../chain/records';
import { marketChanges } from '../changes';
import { PLAZA_PROMPT, trackPlazaUpload } from '../plaza/plazaTelemetry';
import { type CreatedWork, createTemplate } from '../requests/publish';
import { plazaClient } from './plazaClient';
import {
  buildCreatePayload,
  buildOrigins,
  computeContentHash,
  computeWorkHash,
  type MktSubmission,
  rehostChainMedia,
  type SubmissionForm,
  submissionOf,
} from './submission';

/** A work on its way to the plaza. */
export interface PublishedWork {
  chain: RecipeChain;
  /** The nodes that the chain was made of. */
  nodes: readonly CanvasNode[];
  /** As which it was handed in before. */
  earlier?: MktSubmission | null;
  /** By which the plaza knows it from an earlier version, where that isn't the hash of the chain. */
  formerHash?(): Promise<string>;
  /** Keeps the submission in the work's own place. The dialog may have closed by then. */
  onSubmitted(submission: MktSubmission): void;
  /** What the user writes about it is kept under this name until it was accepted. */
  place: string;
}

/** The record that the work goes into; nothing when the user thinks better of it. */
async function chooseRecord({ chain, place, earlier, ...work }: PublishedWork): Promise<string | undefined> {
  if (!earlier || earlier.transferred) return computeWorkHash(chain, place);
  const answer = await chooseDialog({
    title: '这件作品已经提交过',
    message: `更新会替换「${earlier.title ?? '原作品'}」的标题、画面和配方，重新审核通过之前不在广场展示。`,
    confirmLabel: '更新原作品',
    altLabel: '发布为新作品',
  });
  if (answer === 'confirm') return earlier.contentHash ?? work.formerHash?.() ?? computeContentHash(chain);
  return answer === 'alt' ? computeWorkHash(chain, `${place}/${earlier.templateId}`) : undefined;
}

async function send(
  { chain, nodes }: PublishedWork,
  form: SubmissionForm,
  contentHash: string,
): Promise<CreatedWork> {
  const hosted = await rehostChainMedia(followFetchedMedia(chain, nodes));
  return createTemplate(
    buildCreatePayload({
      ...form,
      chain: hosted,
      contentHash,
      origins: buildOrigins(hosted, nodes),
      appVersion: await plazaClient.readAppVersion(),
    }),
  );
}

/** Hands a work in. It goes on when its dialog closes. */
export function useSubmission(published: PublishedWork, onAccepted: () => void) {
  const [created, setCreated] = useState<CreatedWork>();
  const [error, setError] = useState<string>();
  const [isSubmitting, setSubmitting] = useState(false);
  const isBusy = useRef(false);
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  async function submit(form: SubmissionForm) {
    if (isBusy.current) return;
    isBusy.current = true;
    const contentHash = await chooseRecord(published);
    isBusy.current = contentHash !== undefined;
    if (!contentHash) return;
    setSubmitting(true);
    setError(undefined);
    const { kind } = form;
    const report = { featureKey: PLAZA_PROMPT, kind } as const;
    try {
      const work = await send(published, form, contentHash);
      onAccepted();
      if (work.id) published.onSubmitted(submissionOf(work, form, contentHash, Date.now()));
      trackPlazaUpload({ ...report, status: 'success' });
      marketChanges.call();
      setCreated(work);
      if (!isShown.current) toast.success(`「${form.title.trim()}」已提交到创作广场`);
    } catch (failure) {
      trackPlazaUpload({ ...report, status: 'failed', errorCode: errorCode(failure) });
      const message = humanizeErrorText(failure);
      setError(message);
      if (!isShown.current)
        toast.error(`「${form.title.trim()}」${message}。填写的内容还在，重新打开发布窗口就能再试`, 8000);
    }
    isBusy.current = false;
    setSubmitting(false);
  }
  return { created, error, isSubmitting, submit };
}
