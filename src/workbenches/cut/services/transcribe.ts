import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { sha256Hex } from '@/common/contentHash';
import type { FetchedMedia, TranscriptSegment } from '@/common/cutBridge/methods';
import { splitAudioForAsr } from '@/models/transcription/splitAudio';
import { transcribeAudio } from '@/models/transcription/transcribeAudio';
import { transcribeInParts } from '@/models/transcription/transcribeInParts';
import { neverSent } from '@/models/transport/paidOrder';
import type { Book } from '@/orders/createBook';
import type { OrderKind } from '@/orders/records';
import { orderBook } from '@/orders/services';

interface Heard {
  segments: TranscriptSegment[];
}

/** The answer is what was heard. */
export const captionOrder: OrderKind<never, Heard> = { name: 'cut.captions' };

/** The speech of a whole cut. Each part is an order of its own: after a failure only what is missing is asked for. */
export async function transcribeTimelineAudio(
  { bytes, mimeType }: FetchedMedia,
  book: Pick<Book, 'during'> = orderBook,
): Promise<Heard> {
  requireGatewayKey();
  const split = (audio: Blob) =>
    splitAudioForAsr(audio).catch(cause => {
      throw new Error('时间线音频解码失败，无法识别字幕', { cause });
    });
  const audio = new Blob([bytes], { type: mimeType });
  return book.during({ id: `cut.captions:${await sha256Hex(audio)}` }, {}, run =>
    transcribeInParts(
      // Each order knows with what it is paid.
      { baseUrl: '', apiKey: '', order: neverSent, audio, name: 'timeline' },
      {
        split,
        transcribe: async part =>
          run.order(captionOrder, {
            wish: await sha256Hex(part.audio),
            send: ({ order, apiKey, baseUrl }) => transcribeAudio({ ...part, order, apiKey, baseUrl }),
          }),
      },
    ),
  );
}
