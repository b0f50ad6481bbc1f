import type { FabricObject } from 'fabric';
import type { EditorStyle } from '../records';
import { EDITOR_CUSTOM_PROPS, isAuxiliary } from '../scene/sceneCanvas';
import { paintMannequin } from '../scene/shapes';
import { paint } from '../scene/styles';
import type { EditorScene } from './scene';
import { selectedObject } from './selection';
import { setActiveTool } from './toolMode';

/** Creates the commands for the selected object. */
export function createObjectCommands(scene: EditorScene, saveHistory: () => void) {
  const { fabric, canvas, state } = scene;
  let clipboard: FabricObject | undefined;

  const command = (change: (object: FabricObject) => unknown) => () => {
    const object = selectedObject(scene);
    if (!object) return;
    change(object);
    object.setCoords();
    saveHistory();
  };

  return {
    handleObjectRotate: command(object => object.rotate(object.angle + 90)),
    handleObjectFlipX: command(object => object.set({ flipX: !object.flipX })),
    handleObjectFlipY: command(object => object.set({ flipY: !object.flipY })),
    handleObjectCenter: command(object => {
      const { width, height } = canvas.sheet;
      object.setPositionByOrigin(new fabric.Point(width / 2, height / 2), 'center', 'center');
    }),
    bringToFront: command(object => canvas.bringObjectToFront(object)),
    bringForward: command(object => canvas.bringObjectForward(object)),
    sendBackward: command(object => canvas.sendObjectBackwards(object)),
    sendToBack: command(object => canvas.sendObjectToBack(object)),
    paintMannequin: (color: string) => command(object => paintMannequin(object, color))(),

    /** Sets the style of the next object and of the selected one. `isDone` is false while a slider moves. */
    setStyle(style: Partial<EditorStyle>, isDone = true) {
      state.setState(style);
      const { strokeColor, strokeWidth } = state.getState();
      if (canvas.freeDrawingBrush)
        Object.assign(canvas.freeDrawingBrush, { color: strokeColor, width: strokeWidth });
      const object = selectedObject(scene);
      if (!object) return;
      paint(object, style);
      canvas.requestRenderAll();
      if (isDone) saveHistory();
    },

    handleDelete() {
      const objects = canvas.getActiveObjects().filter(object => object !== canvas.cropFrame);
      if (objects.length === 0) return;
      canvas.discardActiveObject();
      canvas.remove(...objects);
      saveHistory();
    },

    /** Puts the tool away, or else clears the selection. Answers false when there was neither. */
    letGo(): boolean {
      if (state.getState().tool !== 'move') setActiveTool(scene, 'move');
      else if (!canvas.discardActiveObject()) return false;
      canvas.requestRenderAll();
      return true;
    },

    async copy() {
      const object = canvas.getActiveObject();
      if (object && !isAuxiliary(object)) clipboard = await object.clone(EDITOR_CUSTOM_PROPS);
    },
    async paste() {
      if (!clipboard) return;
      // Each further copy is slightly shifted against the last.
      clipboard.set({ left: clipboard.left + 10, top: clipboard.top + 10 });
      const pasted = await clipboard.clone(EDITOR_CUSTOM_PROPS);
      canvas.discardActiveObject();
      canvas.add(...(pasted instanceof fabric.ActiveSelection ? pasted.getObjects() : [pasted]));
      canvas.setActiveObject(pasted);
      saveHistory();
    },
  };
}
