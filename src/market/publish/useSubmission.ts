import { useEffect, useRef, useState } from 'react';
import type { CanvasNode } from '@/canvas/model/records';
import { errorCode, errorMessage } from '@/common/errors';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { RecipeChain } from '../chain/records';
import { PLAZA_PROMPT, trackPlazaUpload } from '../plaza/plazaTelemetry';
import { type CreatedWork, createTemplate } from '../requests/publish';
import { plazaClient } from './plazaClient';
import {
  buildCreatePayload,
  buildOrigins,
  computeContentHash,
  type MktSubmission,
  rehostChainMedia,
  type SubmissionForm,
  submissionOf,
} from './submission';

/** A work on its way to the plaza. */
export interface PublishedWork {
  chain: RecipeChain;
  /** What the chain was made of. */
  nodes: readonly CanvasNode[];
  /** Whoever holds the work keeps this. The dialog may have closed by then. */
  onSubmitted(submission: MktSubmission): void;
  /** What the user writes about it is kept under this name until it was accepted. */
  place: string;
}

async function send({ chain, nodes }: PublishedWork, form: SubmissionForm): Promise<CreatedWork> {
  const contentHash = await computeContentHash(chain);
  const hosted = await rehostChainMedia(chain);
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
    setSubmitting(true);
    setError(undefined);
    const { kind } = form;
    const report = { featureKey: PLAZA_PROMPT, kind } as const;
    try {
      const work = await send(published, form);
      onAccepted();
      if (work.id) published.onSubmitted(submissionOf(work, kind, Date.now()));
      trackPlazaUpload({ ...report, status: 'success' });
      sendWindowEvent('orvex_market_changed');
      setCreated(work);
      if (!isShown.current) toast.success(`「${form.title.trim()}」已提交到创作广场`);
    } catch (failure) {
      trackPlazaUpload({ ...report, status: 'failed', errorCode: errorCode(failure) });
      const message = errorMessage(failure, '提交失败，请稍后重试');
      setError(message);
      if (!isShown.current)
        toast.error(`「${form.title.trim()}」${message}。填写的内容还在，重新打开发布窗口就能再试`, 8000);
    }
    isBusy.current = false;
    setSubmitting(false);
  }
  return { created, error, isSubmitting, submit };
}
