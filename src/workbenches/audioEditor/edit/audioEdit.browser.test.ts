/*
 * Follows one trim edit through two changes of its node's sound, using the real document and the
 * real store. The document's change notices drive the edit, so nothing has to be awaited.
 */
import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import type { CanvasNodeData } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { setSelection, startAudioEditing, useAudioEdit } from './audioEdit';

test('an edit goes on when the file comes for its link, and ends with another sound', () => {
  const link = 'https://maker.test/song.mp3';
  const hold = (data: CanvasNodeData) => openDocument.change({ nodes: [node('a', data)] });
  installCanvas({ nodes: [] });
  // The node must exist before the event is sent, since opening ignores a node that the document
  // doesn't hold.
  hold({ audio: link });
  onTestFinished(startAudioEditing());
  sendWindowEvent('audio-editor-open', { nodeId: 'a', audioUrl: link, tab: 'trim' });
  setSelection({ start: 2, end: 3 });
  // The sourceUrl still names the edit's old address, which marks this as the same sound.
  hold({ audio: 'asset://song.mp3', sourceUrl: link });
  expect(useAudioEdit.getState().edit).toMatchObject({
    audioUrl: 'asset://song.mp3',
    selection: { start: 2, end: 3 },
  });
  hold({ audio: 'asset://other.mp3' });
  expect(useAudioEdit.getState().edit).toBeNull();
});
