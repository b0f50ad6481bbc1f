import { Hourglass } from 'lucide-react';
import { useSecondsSince } from '@/kit/useSecondsSince';
import { RecordingBadge } from './RecordingBadge';

const isSlow = (model: string) => model.toLowerCase().includes('gemini');
const slowAfter = 30;

function SlowLine({ model, since }: { model: string; since: number }) {
  if (useSecondsSince(since) <= slowAfter) return null;
  return (
    <p className="cx-row cx-near cx-note">
      <Hourglass size={12} aria-hidden /> {model} 响应较慢，请耐心等待…
    </p>
  );
}

interface ReplyWaitIndicatorProps {
  model: string;
  /** When the question was sent, in ms. */
  since: number;
  /** Shows only the hint on slow answers, as the reply itself already shows progress. */
  slowHintOnly?: boolean;
}

/** The indicator under the last message until the reply has ended. */
export const ReplyWaitIndicator = ({ model, since, slowHintOnly = false }: ReplyWaitIndicatorProps) => (
  <>
    {!slowHintOnly && <RecordingBadge since={since} />}
    {isSlow(model) && <SlowLine model={model} since={since} />}
  </>
);
