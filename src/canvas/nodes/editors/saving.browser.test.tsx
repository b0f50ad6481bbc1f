/*
 * Presses the 50% button of a resize edit, once while idle and once while saving, and compares the
 * target widths left in the store.
 */
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import type { NodeView } from '../registry/records';
import { createImageEditState, imageEditStore } from './editState';
import { ImageEditorBar } from './ImageEditor';

test('what the bar changes is part of the saved picture: while that is made, it changes nothing', async () => {
  installCanvas({ nodes: [node('a')] });
  const sourceSize = { width: 400, height: 200 };
  const widthAfterPress = async (saving: boolean) => {
    const edit = createImageEditState('resize', { sourceSize, targetSize: sourceSize, saving });
    // Each press starts from a fresh edit, so the first result can't leak into the second.
    imageEditStore.setState({ a: edit });
    const { unmount } = await render(<ImageEditorBar node={{ id: 'a' } as NodeView} />);
    // Forced, so that the click doesn't wait for a button that saving may have disabled.
    await page.getByText('50%', { exact: true }).click({ force: true });
    await unmount();
    return imageEditStore.getState().a?.targetSize.width;
  };
  // Half of 400 is 200; during saving the width stays 400.
  expect([await widthAfterPress(false), await widthAfterPress(true)]).toEqual([200, 400]);
});
