import { Check, ClipboardList } from 'lucide-react';
import { describeApiKeyForReport } from '@/canvas/nodes/run/feedback/reportIdentity';
import { Button } from '@/kit/controls/Button';
import type { ChatMessage } from '@/storage/conversations/records';
import { version } from '../../../../../package.json';
import { stripStatusPrefix } from '../../conversation/messageText';
import { modelNameOf } from '../modelName';
import { buildChatErrorReport } from './errorReport';
import { copyText, useCopyButton } from './useCopyButton';

/** Copies a report on a failed answer for the support. Without the service's own words there is no button. */
export function CopyErrorDetailsButton({ message }: { message: ChatMessage }) {
  const { errorDetail = '', content, model, timestamp } = message;
  const { isCopied, onClick } = useCopyButton(async () => {
    const report = buildChatErrorReport({
      friendlyMessage: stripStatusPrefix(content),
      rawError: errorDetail,
      modelLabel: model && modelNameOf(model),
      timestamp,
      appVersion: version,
      ...describeApiKeyForReport(),
    });
    return copyText(report, '复制错误详情失败:');
  });
  if (!errorDetail.trim()) return null;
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
