import { useState } from 'react';
import { buildComicPageErrorReport } from '@/canvas/nodes/run/feedback/errorReport';
import { NodeFeedbackModal } from '@/canvas/nodes/run/feedback/NodeFeedbackModal';
import { submitFeedback } from '@/canvas/nodes/run/feedback/submitFeedback';
import { humanizeErrorText } from '@/models/errors/errorText';
import { version } from '../../../../../package.json';
import { useComicWorkbench } from '../../editor/comicState';
import { comicToast } from '../../editor/projectEdits';
import { currentComic } from '../../project/patch';
import type { ComicPage } from '../../records';
import { patchPage } from '../pageActions';
import { imageModelLabel, pageReportText } from './pageReport';

/** Reports why a page couldn't be drawn, and marks the page so that it isn't reported twice. */
export function PageFeedback({ page, onClose }: { page: ComicPage; onClose(): void }) {
  const { nodeId } = useComicWorkbench();
  const { id, pageNo, error = '' } = page;
  const [qr, setQr] = useState(page.feedbackSubmitted ? page.feedbackQr : undefined);

  const reportText = pageReportText(nodeId, page, { keepRaw: true, appVersion: version });

  async function submit(userNote: string) {
    const answer = await submitFeedback(user =>
      buildComicPageErrorReport({
        user,
        nodeId,
        pageNo,
        modelId: currentComic(nodeId).settings.imageModelId ?? '',
        modelLabel: imageModelLabel(nodeId),
        errorMessage: humanizeErrorText(error),
        errorRawMessage: error,
        reportText,
        userNote,
      }),
    );
    const contact = answer.qr ?? undefined;
    // A page that is drawn again meanwhile has nothing to do with this report.
    patchPage(nodeId, id, now =>
      now.status === 'error' && now.error === page.error
        ? { ...now, feedbackSubmitted: true, ...(contact && { feedbackQr: contact }) }
        : now,
    );
    if (contact) return setQr(contact);
    comicToast('反馈已提交，感谢反馈');
    onClose();
  }

  return <NodeFeedbackModal reportText={reportText} successQr={qr} onSubmit={submit} onClose={onClose} />;
}
