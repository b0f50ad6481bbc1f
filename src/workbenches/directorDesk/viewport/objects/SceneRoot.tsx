/*
 * Draws the placed objects and gives them shared pointer handlers. The objects are split by kind:
 * characters without an asset go to the batched figures, cameras to their rigs, and the rest to
 * one group each. A press selects an object and starts a drag, which changes the store, and the
 * store's change brings the next frame. Everything hangs below one group with the scene's
 * transform, so children are placed in scene coordinates.
 */
import { type ThreeEvent, useThree } from '@react-three/fiber';
import { Suspense, useEffect } from 'react';
import { CharacterFigures } from '../../figures/CharacterFigures';
import { ModelView } from '../../figures/ModelView';
import { forgetUnseenModels } from '../../figures/modelFiles';
import type { DirectorObject } from '../../records';
import { director, useDirectorStore } from '../../store/director';
import { LoadingPart } from '../../store/loading';
import { dragThreshold } from '../drag/ground';
import { holdObject, isHeldStill } from '../drag/moveObject';
import { useGroundDrag } from '../drag/useGroundDrag';
import { viewportContextMenu } from '../menu/contextMenuStore';
import { CameraRig } from './CameraRig';
import { Ground } from './Ground';
import { PrimitiveGeometry } from './PrimitiveGeometry';
import { TransformGizmo } from './TransformGizmo';

const sceneRootName = 'director-scene-root';

/**
 * A member of a crowd is never selected by itself here: a press on it takes the whole crowd.
 */
const select = ({ id, crowdId }: DirectorObject) =>
  crowdId ? director.selectCrowd(crowdId) : director.selectObject(id);

/** The pointer handlers of all objects, whichever way they are drawn. */
function useObjectHandlers() {
  const startDrag = useGroundDrag();
  return {
    onPointerDown(event: ThreeEvent<PointerEvent>, object: DirectorObject) {
      event.stopPropagation();
      // A right press only tells the context menu what was hit. It neither selects nor drags.
      if (event.button === 2) return viewportContextMenu.claimObjectHit(event.pointerId, object.id);
      const desk = useDirectorStore.getState();
      // Such a press does nothing yet, but a click that follows it still selects the object.
      if (event.button !== 0 || desk.viewMode !== 'director' || isHeldStill(object, desk.project.objects))
        return;
      select(object);
      // `desk` was read before the selection, so the drag starts from the state at the moment of
      // the press.
      startDrag(event, holdObject(desk, object));
    },
    onClick(event: ThreeEvent<MouseEvent>, object: DirectorObject) {
      event.stopPropagation();
      // `delta` is how far the pointer went since the press, in pixels. The click that ends a
      // longer drag is ignored.
      if (event.delta <= dragThreshold) select(object);
    },
  };
}

type ObjectHandlers = ReturnType<typeof useObjectHandlers>;

/**
 * Binds the shared handlers to one object, as an event on a group doesn't tell which record it
 * belongs to.
 */
const handlersOf = ({ onPointerDown, onClick }: ObjectHandlers, object: DirectorObject) => ({
  onPointerDown: (event: ThreeEvent<PointerEvent>) => onPointerDown(event, object),
  onClick: (event: ThreeEvent<MouseEvent>) => onClick(event, object),
});

/** Draws a primitive or an imported model. */
function SceneObjectNode({ object, handlers }: { object: DirectorObject; handlers: ObjectHandlers }) {
  // An id without an asset in the project counts as no asset, so such an object can still be drawn
  // as a primitive. A found asset that is no model draws nothing.
  const asset = useDirectorStore(({ project }) => project.assets.find(({ id }) => id === object.assetRefId));
  const { position, rotation, scale } = object.transform;
  return (
    <group position={position} rotation={rotation} scale={scale} {...handlersOf(handlers, object)}>
      {asset?.sourceType === 'model' && (
        <Suspense fallback={<LoadingPart />}>
          <ModelView fileName={asset.fileName} url={asset.url} />
        </Suspense>
      )}
      {!asset && object.geometryType && (
        <PrimitiveGeometry geometryType={object.geometryType} color={object.color} />
      )}
    </group>
  );
}

function CameraRigs({ handlers }: { handlers: ObjectHandlers }) {
  const { objects, cameras } = useDirectorStore(({ project }) => project);
  return cameras.map(camera => {
    // The camera record holds the view, and an object linked to it holds visibility and scale.
    const body = objects.find(
      ({ kind, linkedCameraId }) => kind === 'camera' && linkedCameraId === camera.id,
    );
    // Only a body that is hidden hides the rig. A camera without a body is drawn, but gets no
    // pointer handlers.
    if (body?.visible === false) return null;
    return (
      <CameraRig
        key={camera.id}
        camera={camera}
        scale={body?.transform.scale}
        {...(body && handlersOf(handlers, body))}
      />
    );
  });
}

/** Everything that was placed in the scene. */
export function SceneRoot() {
  const objects = useDirectorStore(({ project }) => project.objects);
  const { position, rotation, scale } = useDirectorStore(({ project }) => project.scene);
  const isDirecting = useDirectorStore(({ viewMode }) => viewMode === 'director');
  const handlers = useObjectHandlers();
  const invalidate = useThree(state => state.invalidate);
  // Every change needs a new frame, since names, handles and figures are placed while it is drawn.
  useEffect(() => useDirectorStore.subscribe(() => invalidate()), [invalidate]);
  // The function is returned and not called, so it runs as the cleanup when the scene is
  // unmounted.
  useEffect(() => forgetUnseenModels, []);
  const shown = objects.filter(({ kind, visible }) => visible && kind !== 'camera');
  // A character with an asset is drawn from its model like other objects. The two filters below
  // use the same test, so no object is drawn twice or left out.
  const isFigure = ({ kind, assetRefId }: DirectorObject) => kind === 'character' && !assetRefId;
  return (
    <group name={sceneRootName} position={position} rotation={rotation} scale={scale}>
      <Ground />
      <CharacterFigures characters={shown.filter(isFigure)} {...handlers} />
      {shown
        .filter(object => !isFigure(object))
        .map(object => (
          <SceneObjectNode key={object.id} object={object} handlers={handlers} />
        ))}
      {isDirecting && <CameraRigs handlers={handlers} />}
      <TransformGizmo />
    </group>
  );
}
