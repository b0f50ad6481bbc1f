import { ALargeSmall, Feather, MoveHorizontal, MoveVertical, RotateCw } from 'lucide-react';
import type { ReactNode } from 'react';
import type { MaskDefinition } from '../../../masks/records';
import type { ElementMask } from '../../../model/masks';
import type { ElementParams, ParamValue } from '../../../model/params';
import { readParamValue } from '../../../params/definitions';
import { TEXT_PARAM_DEFINITIONS } from '../../../params/textParams';
import { ParamControl } from '../params/ParamControl';
import { ParamNumberField } from '../params/ParamNumberField';
import { Field, Fields } from '../params/ParamRow';
import styles from './masks.module.css';

export interface MaskEdit {
  mask: ElementMask;
  previewParam(key: string): (value: ParamValue) => void;
  onCommit(): void;
  onCancel(): void;
}

interface MaskRow {
  label: string;
  /** The params that stand side by side, each number with the handle of its field. */
  controls: Record<string, ReactNode>;
}

const textRows: MaskRow[] = [
  { label: '内容', controls: { content: null } },
  { label: '字体', controls: { fontFamily: null } },
  { label: '字号', controls: { fontSize: <ALargeSmall /> } },
  { label: '间距', controls: { letterSpacing: <MoveHorizontal />, lineHeight: <MoveVertical /> } },
];

function maskRows({ type, features }: MaskDefinition): MaskRow[] {
  const sizeRows: Record<typeof features.sizeMode, MaskRow[]> = {
    'width-height': [{ label: '尺寸', controls: { width: 'W', height: 'H' } }],
    'height-only': [{ label: '高度', controls: { height: 'H' } }],
    'width-only': [{ label: '宽度', controls: { width: 'W' } }],
    uniform: [{ label: '缩放', controls: { scale: type === 'text' ? <ALargeSmall /> : 'S' } }],
    none: [],
  };
  return [
    ...(type === 'text' ? textRows : []),
    ...(features.hasPosition ? [{ label: '位置', controls: { centerX: 'X', centerY: 'Y' } }] : []),
    ...sizeRows[features.sizeMode],
    ...(features.hasRotation ? [{ label: '旋转', controls: { rotation: <RotateCw /> } }] : []),
    { label: '羽化', controls: { feather: <Feather /> } },
    { label: '描边', controls: { strokeWidth: 'W', strokeColor: null } },
    // A split's stroke always lies on its line.
    ...(type === 'split' ? [] : [{ label: '描边位置', controls: { strokeAlign: null } }]),
  ];
}

export function MaskParamsForm({
  mask,
  definition,
  previewParam,
  ...ends
}: MaskEdit & { definition: MaskDefinition }) {
  // A text mask sets its words as a title does.
  const definitions = [...definition.params, ...TEXT_PARAM_DEFINITIONS];

  function control([key, icon]: [string, ReactNode]) {
    const param = definitions.find(candidate => candidate.key === key);
    if (!param) return null;
    const value = readParamValue(param, mask.params as ElementParams);
    const edit = { ...ends, onPreview: previewParam(key) };
    return param.type === 'number' ? (
      <ParamNumberField
        key={key}
        {...edit}
        param={param}
        value={Number(value)}
        icon={icon}
        canReset={false}
      />
    ) : (
      <ParamControl key={key} {...edit} param={param} value={value} />
    );
  }
  return (
    <div className={styles.form}>
      <Fields>
        {maskRows(definition).map(({ label, controls }) => (
          <Field key={label} label={label} isWide={'content' in controls}>
            {Object.entries(controls).map(control)}
          </Field>
        ))}
      </Fields>
    </div>
  );
}
