/*
 * Runs the editor in a real browser on a generated four-second film, moves the out-point with the
 * keyboard and exports at once, then checks the end that the export was asked for.
 */
import { node } from '@tests/builders/canvas';
import { countingFilm } from '@tests/builders/films';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import { exportSelection } from '../actions/exportSelection';
import { VideoEditor } from './VideoEditor';

// Vitest hoists this above the imports, so the editor gets the mock too, and its arguments can be
// read below.
vi.mock('../actions/exportSelection');

test('who cuts right after moving an edge gets the piece that he sees', async () => {
  const videoUrl = URL.createObjectURL(await countingFilm('film.mp4', { seconds: 4 }));
  installCanvas({ nodes: [node('film', { video: videoUrl })] });
  await render(
    <FeatureConfigProvider>
      <VideoEditor request={{ nodeId: 'film', videoUrl }} onClose={() => {}} />
    </FeatureConfigProvider>,
  );
  const end = page.getByRole('slider', { name: '裁剪出点' });
  // Waits until the film's length has reached the slider, so that the key presses start from 4.
  await expect.element(end).toHaveAttribute('aria-valuenow', '4');
  const handle = end.element() as HTMLElement;
  // Ten presses bring the end from 4 to about 3, a tenth of a second each.
  for (let step = 0; step < 10; step++)
    handle.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowLeft', bubbles: true }));
  // The page is drawn anew between two presses, long before the player has found the frame.
  await Promise.resolve();
  // A click on the element itself goes out at once. The locator's own click would first wait for
  // the button to be ready, and so give the player time.
  (page.getByRole('button', { name: '裁剪导出' }).element() as HTMLElement).click();
  await vi.waitFor(() => expect(exportSelection).toHaveBeenCalled(), 10_000);
  expect(vi.mocked(exportSelection).mock.lastCall?.[0].end).toBeCloseTo(3, 1);
});
