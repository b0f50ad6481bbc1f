import { director, useDirectorStore } from '../../store/director';
import { InspectorPanel } from './fields';
import { TransformFields } from './TransformFields';

/** The properties of a primitive or an imported model. */
export function ModelInspector() {
  const model = useDirectorStore(desk => desk.project.objects.find(({ id }) => id === desk.selectedObjectId));
  if (!model) return null;
  const { id, name, assetRefId, color = '#d7e7ff', transform } = model;
  return (
    <InspectorPanel title="模型" label="模型右侧属性面板">
      <TransformFields
        key={id}
        subject="模型"
        name={name}
        color={assetRefId ? undefined : color}
        transform={transform}
        onRename={next => director.updateObjectName(id, next)}
        onRecolor={next => director.updateObjectColor(id, next)}
        onTransform={parts => director.updateObjectTransform(id, parts)}
        onUniformScale={scale => director.updateUniformScale(id, scale)}
      />
    </InspectorPanel>
  );
}
