import type { SandboxContext } from '../../context';
import { type StemCount, stemNames } from '../../media/stems';
import { json, type SandboxRequest } from '../../router';

/** Five tracks and their notes, or twelve tracks in one archive. */
export function startSplit(
  { media, tasks }: Pick<SandboxContext, 'media' | 'tasks'>,
  body: { url?: string; extra?: { model?: string } },
  { origin, path }: SandboxRequest,
) {
  const sound = media.keepSent(body.url);
  const count: StemCount = body.extra?.model === 'audio-separation-2' ? 12 : 5;
  const urls =
    count === 12
      ? [media.add(origin, 'zip', 'stemArchive', { sound, count }, 'stems')]
      : [
          ...stemNames[count].map((name, place) =>
            media.add(origin, 'mp3', 'stem', { sound, count, place }, name),
          ),
          media.add(origin, 'mid', 'melody', { key: 60 }, 'melody'),
        ];
  return json({ data: tasks.start(path, body, urls[0] ?? '', { outcome: urls.map(url => ({ url })) }).id });
}
