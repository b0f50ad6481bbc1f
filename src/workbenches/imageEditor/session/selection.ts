import type { FabricObject, IText } from 'fabric';
import type { SelectedObject } from '../records';
import { marksOf } from '../scene/sceneCanvas';
import { kindOf, styleOf } from '../scene/styles';
import type { EditorScene } from './scene';

/** The selected object; nothing while several are selected. */
export function selectedObject({ canvas }: EditorScene): FabricObject | undefined {
  const [object, ...more] = canvas.getActiveObjects();
  return more.length === 0 && object !== canvas.cropFrame ? object : undefined;
}

/** The text that is being written. */
export function writtenText({ fabric, canvas }: EditorScene): IText | undefined {
  const object = canvas.getActiveObject();
  return object instanceof fabric.IText && object.isEditing ? object : undefined;
}

function describe(object: FabricObject, { canvas, base }: EditorScene): SelectedObject {
  const perPixel = base.width / canvas.sheet.width;
  const inSource = (length: number) => Math.round(length * perPixel);
  const corner = object.getPointByOrigin('left', 'top');
  return {
    kind: kindOf(object),
    angle: Math.round(object.angle),
    x: inSource(corner.x),
    y: inSource(corner.y),
    width: inSource(object.getScaledWidth()),
    height: inSource(object.getScaledHeight()),
    mannequinColor: marksOf(object).mannequinColor,
  };
}

export function showSelection(scene: EditorScene): void {
  const object = selectedObject(scene);
  scene.state.setState({ selected: object && describe(object, scene) });
}

/** Updates the panels with the selected object's style. */
export function syncSelectionStyles(scene: EditorScene): void {
  const object = selectedObject(scene);
  if (object) scene.state.setState(styleOf(object));
  showSelection(scene);
}
