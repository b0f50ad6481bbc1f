import { formatUnixTime } from '@/account/wallet/dates';
import type { ChatMessage } from '@/storage/conversations/records';
import { modelNameOf } from '../modelName';
import { RecordingBadge } from './RecordingBadge';

/** The author and time of a message. */
export function MessageMeta({ message, isRunning = false }: { message: ChatMessage; isRunning?: boolean }) {
  const { role, model, timestamp, stopped } = message;
  return (
    <div className="cx-row cx-fine">
      {role !== 'user' && model && <span title={model}>{modelNameOf(model)}</span>}
      {isRunning ? (
        <RecordingBadge since={timestamp} />
      ) : (
        <time>
          {formatUnixTime(timestamp / 1000, 'time-hm')}
          {stopped && ' · 已停止'}
        </time>
      )}
    </div>
  );
}
