import { Check, ClipboardList } from 'lucide-react';
import { describeApiKeyForReport } from '@/canvas/nodes/run/feedback/reportIdentity';
import { Button } from '@/kit/controls/Button';
import { version } from '../../../../../package.json';
import { stripStatusPrefix } from '../../conversation/messageText';
import { modelNameOf } from '../modelName';
import { buildChatErrorReport } from './errorReport';
import { copyText, useCopyButton } from './useCopyButton';

interface CopyErrorDetailsButtonProps {
  /** The service's error message. Without it there is no button. */
  detail?: string;
  friendlyContent?: string;
  model?: string;
  timestamp?: number;
}

/** Copies a report on a failed answer for the support. */
export function CopyErrorDetailsButton(props: CopyErrorDetailsButtonProps) {
  const { detail = '', friendlyContent = '', model, timestamp } = props;
  const { isCopied, onClick } = useCopyButton(async () => {
    const report = buildChatErrorReport({
      friendlyMessage: stripStatusPrefix(friendlyContent),
      rawError: detail,
      modelLabel: model && modelNameOf(model),
      timestamp,
      appVersion: version,
      ...describeApiKeyForReport(),
    });
    return copyText(report, '复制错误详情失败:');
  });
  if (!detail.trim()) return null;
  return (
    <Button
      variant="secondary"
      size="sm"
      title="复制完整错误信息，供客服/技术排查"
      iconLeft={isCopied ? <Check /> : <ClipboardList />}
      onClick={onClick}
    >
      {isCopied ? '已复制' : '复制错误详情'}
    </Button>
  );
}
