import type { DirectorObject, DirectorTransform } from '../../records';
import { transformSliderRanges } from '../../scene/values';
import { director } from '../../store/director';
import { AxisGroup, InspectorColorField, InspectorTextField, RangeField } from './fields';

interface TransformFieldsProps {
  /** The edited thing's name, as the fields' labels use it. */
  subject: '角色' | '模型';
  name: string;
  /** The colour; missing for a model from a file, which has its own colours. */
  color: string | undefined;
  transform: DirectorTransform;
  onRename(name: string): void;
  onRecolor(color: string): void;
  onTransform(parts: Partial<DirectorTransform>): void;
  onUniformScale(scale: number): void;
}

/** The fields of one object. Models from files have their own colours. */
export const objectFields = (
  { id, name, assetRefId, color, transform }: DirectorObject,
  usualColor: string,
): Omit<TransformFieldsProps, 'subject'> => ({
  name,
  color: assetRefId ? undefined : (color ?? usualColor),
  transform,
  onRename: next => director.updateObjectName(id, next),
  onRecolor: next => director.updateObjectColor(id, next),
  onTransform: parts => director.updateObjectTransform(id, parts),
  onUniformScale: scale => director.updateUniformScale(id, scale),
});

/** Fields for name, position, rotation, scale and colour: of a character, of a whole crowd, or of a model. */
export function TransformFields({
  subject,
  name,
  color,
  transform: { position, rotation, scale },
  onRename,
  onRecolor,
  onTransform,
  onUniformScale,
}: TransformFieldsProps) {
  return (
    <>
      <InspectorTextField label="名称" name={`${subject}名称`} value={name} onChange={onRename} />
      <AxisGroup
        label="位置"
        name={`${subject}位置`}
        value={position}
        slider={transformSliderRanges.position}
        onChange={next => onTransform({ position: next })}
      />
      <AxisGroup
        label="旋转"
        hint="rad ±π"
        name={`${subject}旋转`}
        value={rotation}
        slider={transformSliderRanges.rotation}
        onChange={next => onTransform({ rotation: next })}
      />
      <AxisGroup
        label="缩放"
        name={`${subject}缩放`}
        value={scale}
        step={0.01}
        slider={transformSliderRanges.scale}
        onChange={next => onTransform({ scale: next })}
      />
      <RangeField
        label="统一缩放"
        name={`${subject}统一缩放`}
        value={scale[0]}
        range={transformSliderRanges.scale}
        isOpenEnded
        onChange={onUniformScale}
      />
      {color && (
        <InspectorColorField label="颜色" name={`${subject}颜色`} value={color} onChange={onRecolor} />
      )}
    </>
  );
}
