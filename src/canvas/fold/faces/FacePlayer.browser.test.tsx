import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { platformHost } from '@/platform/platformHost';
import { FacePlayer } from './FacePlayer';
import { foldPlayback } from './foldPlayback';

test.each([
  ['that fails too', 2],
  ['there is none', 1],
])(
  'a film whose link has run out goes on with a new one, and gives up its card when %s',
  async (_, links) => {
    const resolveAssetStream = vi.fn(async () => {
      const count = resolveAssetStream.mock.calls.length;
      if (count > links) return { kind: 'error', error: 'offline' };
      return {
        kind: 'remote',
        url: `${location.origin}/no-film-${count}.mp4`,
        expiresAt: Date.now() + 300_000,
      };
    });
    Object.assign(platformHost.media, { resolveAssetStream });
    const release = vi.spyOn(foldPlayback, 'release');
    onTestFinished(() => release.mockRestore());
    const releasedAt: (string | undefined)[] = [];
    const playKey = { place: 'deck', nodeId: 'film' } as const;
    const { container } = await render(
      <FacePlayer
        kind="video"
        media={`asset://${`${links}`.repeat(64)}.mp4`}
        playKey={playKey}
        paused={false}
      />,
    );
    release.mockImplementation(() => void releasedAt.push(container.querySelector('video')?.src.at(-5)));
    await expect.poll(() => releasedAt).toEqual([`${links}`]);
  },
);
