/*
 * Opens a picture on a Fabric canvas and joins the commands of several modules into one session
 * object. They all work on the same scene, and the setters here write to its `state`. The memory
 * is made before the object and drawing commands because these take its `saveHistory`.
 */
import type { PixelSize } from '@/storage/media/naturalSize';
import { loadFabric } from '../fabric/loadFabric';
import type { EditorState, EditorTool } from './records';
import { readBaseSource } from './scene/output';
import { startDrawingTools } from './session/drawingTools';
import { createMemory, type DraftOptions } from './session/memory';
import { createObjectCommands } from './session/objectCommands';
import { createPictureCommands } from './session/pictureCommands';
import { openScene } from './session/scene';
import { selectRatio, setActiveTool } from './session/toolMode';

interface SessionOptions extends DraftOptions {
  /** The element that the canvas fills. `sheet` is an element that lies under the picture. */
  stage: HTMLElement;
  sheet: HTMLElement;
  picture: Blob;
}

/**
 * Derived from what the function answers, so a command added there is in the type at once.
 */
export type EditorSession = Awaited<ReturnType<typeof openEditorSession>>;

/** Opens a picture for editing. Answers all commands for it. */
export async function openEditorSession({ picture, stage, sheet, ...draft }: SessionOptions) {
  // Neither needs the other, so they load side by side. If one fails, the promise rejects before a
  // scene is opened.
  const [fabric, base] = await Promise.all([loadFabric(), readBaseSource(picture)]);
  const scene = openScene(fabric, { stage, sheet }, base);
  const { state } = scene;
  // `startWith` goes to the picture commands only; the rest of the memory becomes part of the
  // session.
  const { startWith, ...memory } = await createMemory(scene, draft);

  return {
    state,
    pointerAt: scene.pointerAt,
    ...memory,
    ...createPictureCommands(scene, startWith),
    ...createObjectCommands(scene, memory.saveHistory),
    ...startDrawingTools(scene, memory.saveHistory),
    setActiveTool: (tool: EditorTool) => setActiveTool(scene, tool),
    selectRatio: (ratio: number) => selectRatio(scene, ratio),
    cancelCrop: () => setActiveTool(scene, 'move'),
    setMosaicBlockSize: (mosaicBlockSize: number) => state.setState({ mosaicBlockSize }),
    setExportSize: (exportSize: PixelSize | null) => state.setState({ exportSize }),
    setZoomMode(zoomMode: EditorState['zoomMode']) {
      state.setState({ zoomMode });
      scene.layOut();
    },
    async dispose() {
      // The order matters: pending drawing ends first, then the draft is captured while the scene
      // is still open.
      await scene.drawn;
      memory.captureDraft();
      await scene.close();
    },
  };
}
