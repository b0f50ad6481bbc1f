import { isRecord } from '@/common/isRecord';
import { webLinkOf } from '@/platform/openLink';
import { platformHost } from '@/platform/platformHost';

/** In the desktop studio, the page's own origin answers with files of this machine. */
function isPublic(address: unknown): boolean {
  const link = webLinkOf(address);
  return (
    link !== undefined && (platformHost.kind === 'web' || new URL(link).host !== globalThis.location?.host)
  );
}

/** An answer about works of strangers, without media addresses that lead anywhere but to the web. */
export function withPublicMedia<Answer>(answer: Answer): Answer {
  if (Array.isArray(answer)) return answer.map(withPublicMedia) as Answer;
  if (!isRecord(answer)) return answer;
  return Object.fromEntries(
    Object.entries(answer).map(([field, value]) =>
      field.endsWith('_url') ? [field, isPublic(value) ? value : null] : [field, withPublicMedia(value)],
    ),
  ) as Answer;
}
