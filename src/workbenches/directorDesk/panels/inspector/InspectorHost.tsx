import { useDirectorStore } from '../../store/director';
import { CameraPanel } from '../captures/CameraPanel';
import { CharacterInspector } from './CharacterInspector';
import { ModelInspector } from './ModelInspector';
import { pickInspectorPanel } from './pickInspectorPanel';
import { SceneInspector } from './SceneInspector';

const panels = {
  scene: SceneInspector,
  character: CharacterInspector,
  prop: ModelInspector,
  camera: CameraPanel,
};

/** The properties of the selected thing, or of the scene. */
export function InspectorHost() {
  const Panel = panels[useDirectorStore(pickInspectorPanel)];
  return <Panel />;
}
