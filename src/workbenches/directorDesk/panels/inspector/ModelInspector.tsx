import { useDirectorStore } from '../../store/director';
import { InspectorPanel } from './fields';
import { objectFields, TransformFields } from './TransformFields';

/** The properties of a primitive or an imported model. */
export function ModelInspector() {
  const model = useDirectorStore(desk => desk.project.objects.find(({ id }) => id === desk.selectedObjectId));
  if (!model) return null;
  return (
    <InspectorPanel title="模型" label="模型右侧属性面板">
      <TransformFields key={model.id} subject="模型" {...objectFields(model, '#d7e7ff')} />
    </InspectorPanel>
  );
}
