import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { switchNodeCaches } from '@/canvas/model/nodeCaches';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import type { ConfirmResult } from '@/kit/dialogs/events';
import { drafts } from '@/kit/drafts';
import { leaveWorkbenches, workbenchesHoldUnsaved } from '@/projects/leaving/leaveGuards';
import { startNodes } from '../start';
import { startMark } from './drawing/annotations';
import { createImageEditApi } from './editApi';
import { closeImageEditors, createImageEditState, imageEditStore } from './editState';
import { enterSketch } from './openEditor';

test('marks that nobody has saved go only when the user says so', async () => {
  onTestFinished(startNodes());
  switchNodeCaches('p');
  installCanvas({ nodes: [node('node')] });
  let answer: ConfirmResult = 'cancel';
  let asked = 0;
  const stop = answerQuestions(({ settle }) => {
    asked++;
    settle(answer);
  });
  onTestFinished(stop);

  await enterSketch('node', { width: 300, height: 300 });
  // An empty sheet holds nothing to lose, so it closes unasked.
  expect([await leaveWorkbenches(), asked]).toEqual([true, 0]);

  await enterSketch('node', { width: 300, height: 300 });
  const mark = startMark('line', { x: 1, y: 1 }, { color: 'red', width: 1 });
  // The copy keeps the token, so the draft's subscription still takes it for the same editor.
  const drawn = { ...imageEditStore.getState().node, annotations: [mark] };
  imageEditStore.setState({ node: drawn as never });
  // The refusal leaves the editor in the store, which the next steps rely on.
  expect([workbenchesHoldUnsaved(), await leaveWorkbenches(), asked]).toEqual([true, false, 1]);
  // Another device's version of the project is loaded.
  switchNodeCaches('p');
  expect(imageEditStore.getState().node).toBe(drawn);
  answer = 'confirm';
  expect([await leaveWorkbenches(), workbenchesHoldUnsaved(), asked]).toEqual([true, false, 2]);
  expect(imageEditStore.getState()).toEqual({});

  imageEditStore.setState({ node: drawn as never });
  openDocument.setNodes([]);
  // Marks on a node that is gone no longer count, so the number of questions stays at 2.
  expect([await leaveWorkbenches(), asked]).toEqual([true, 2]);
});

test('a sketch that a kill has interrupted is on its sheet again', async () => {
  installCanvas({ nodes: [node('node')] });
  const marks = () => imageEditStore.getState().node?.annotations;
  await enterSketch('node', { width: 300, height: 300 });
  const mark = startMark('line', { x: 1, y: 1 }, { color: 'red', width: 1 });
  imageEditStore.setState({ node: { ...imageEditStore.getState().node, annotations: [mark] } as never });
  drafts.storeNow();
  // Copied while the editor is open, because closing it removes the draft.
  const stored = Object.entries(localStorage);
  closeImageEditors(['node']);
  await enterSketch('node', { width: 300, height: 300 });
  // Closing counts as giving the marks up, so the new sheet is bare.
  expect(marks()).toEqual([]);

  closeImageEditors(['node']);
  // Storage is now as a kill would have left it. This must follow the closing, which would remove
  // the draft again. The same size gives the same blank sheet, so the draft is found under the
  // same key.
  for (const [key, value] of stored) localStorage.setItem(key, value);
  await enterSketch('node', { width: 300, height: 300 });
  expect(marks()).toEqual([mark]);
});

test.each(['sketch', 'annotate'] as const)('%s: marks whose picture could not be kept stay', async mode => {
  installCanvas({ nodes: [node('node', { image: 'asset://a' })] });
  onTestFinished(() => setProjectReadonly(false));
  const source = document.createElement('canvas').toDataURL();
  const annotations = [startMark('line', { x: 1, y: 1 }, { color: 'red', width: 1 })];
  // The size is that of a new canvas element, and an equal displayed width draws the marks at
  // scale 1.
  const edit = createImageEditState(mode, {
    source,
    sourceSize: { width: 300, height: 150 },
    displayedWidth: 300,
    annotations,
  });
  imageEditStore.setState({ node: edit });
  // Runs up to its first await, so it has passed its own readonly check before the project turns
  // readonly.
  const saving = createImageEditApi('node', edit).save();
  // Another window has taken the project over meanwhile.
  setProjectReadonly(true);
  await saving;
  // The editor must stay open with its marks and be free to save again.
  expect(imageEditStore.getState().node).toMatchObject({ annotations, saving: false });
});
