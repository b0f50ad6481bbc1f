import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { platformHost } from '@/platform/platformHost';
import { FacePlayer } from './FacePlayer';
import { foldPlayback } from './foldPlayback';

test('a film whose link has run out goes on with a new one, and gives up its card only when that fails too', async () => {
  const resolveAssetStream = vi.fn(async () => {
    const url = `${location.origin}/no-film-${resolveAssetStream.mock.calls.length}.mp4`;
    return { kind: 'remote', url, expiresAt: Date.now() + 300_000 };
  });
  Object.assign(platformHost.media, { resolveAssetStream });
  const release = vi.spyOn(foldPlayback, 'release');
  onTestFinished(() => release.mockRestore());
  const releasedAt: (string | undefined)[] = [];
  const playKey = { place: 'deck', nodeId: 'film' } as const;
  const { container } = await render(
    <FacePlayer kind="video" media={`asset://${'a'.repeat(64)}.mp4`} playKey={playKey} paused={false} />,
  );
  release.mockImplementation(() => void releasedAt.push(container.querySelector('video')?.src.at(-5)));
  await expect.poll(() => releasedAt).toEqual(['2']);
});
