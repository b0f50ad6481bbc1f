import { useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { patchNode } from '@/projects/nodePatches';
import { buildNodeErrorReport } from './errorReport';
import { NodeFeedbackModal } from './NodeFeedbackModal';
import { nodeReportText } from './reportText';
import { parseServiceQr, submitFeedback } from './submitFeedback';

interface NodeFeedbackProps {
  nodeId: string;
  /** The node's data as they were when the user opened the dialog. */
  data: CanvasNodeData;
  onClose(): void;
}

/** Reports a node's failure, and marks the node so that it isn't reported twice. */
export function NodeFeedback({ nodeId, data, onClose }: NodeFeedbackProps) {
  const [successQr, setSuccessQr] = useState(data.feedbackSubmitted ? parseServiceQr(data.feedbackQr) : null);

  const reportText = nodeReportText(data, { keepRaw: true });

  async function submit(userNote: string) {
    const { qr } = await submitFeedback(user =>
      buildNodeErrorReport({ user, data, nodeId, reportText, userNote }),
    );
    // A run that has started meanwhile has nothing to do with this report.
    if (openDocument.node(nodeId)?.data.loadingStartedAt === data.loadingStartedAt) {
      const marks = { feedbackSubmitted: true, feedbackQr: qr ?? undefined };
      patchNode(nodeId, { data: marks, recordHistory: false });
    }
    if (qr) return setSuccessQr(qr);
    toast.success('反馈已提交，感谢反馈！');
    onClose();
  }

  return (
    <NodeFeedbackModal reportText={reportText} successQr={successQr} onSubmit={submit} onClose={onClose} />
  );
}
