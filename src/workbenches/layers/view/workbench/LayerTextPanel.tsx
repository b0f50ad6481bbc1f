import { AlignCenter, AlignLeft, AlignRight, Bold, Type } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { canonicalJson } from '@/common/canonicalJson';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { TextArea } from '@/kit/controls/TextArea';
import { Select } from '@/kit/overlays/Select';
import { defaultFont, themeFonts } from '@/kit/theme/fonts';
import { fontSizeRange, type Layer, normalizeTextLayerStyle, type TextLayerStyle } from '../../stack/records';
import styles from './workbench.module.css';

const aligns = [
  { value: 'left', name: '左对齐', Icon: AlignLeft },
  { value: 'center', name: '居中', Icon: AlignCenter },
  { value: 'right', name: '右对齐', Icon: AlignRight },
] as const;

const fonts = themeFonts.map(({ family, label }) => ({
  value: family,
  label: <span style={{ fontFamily: family }}>{label}</span>,
}));

const mostShown = 30;

interface LayerTextPanelProps {
  layer: Layer;
  /** Whether the layer is still to get what was changed last. */
  isWorking: boolean;
  onConvert(): void;
  /** Called with all that has changed since the layer was last drawn. */
  onChange(changes: Partial<TextLayerStyle>): void;
  /** Ends a step of undo: later changes are another step. */
  onCommit(): void;
  onRevert(): void;
}

export function LayerTextPanel(props: LayerTextPanelProps) {
  const { layer, onConvert } = props;
  if (layer.text) return <TextEditor {...props} text={layer.text} />;
  if (!layer.sourceText) return null;
  const { sourceText } = layer;
  const shown = sourceText.length > mostShown ? `${sourceText.slice(0, mostShown)}…` : sourceText;
  return (
    <section className={`cx-stack ${styles.section}`} aria-label="文本">
      <Button variant="secondary" size="sm" iconLeft={<Type />} onClick={onConvert}>
        转可编辑文本
      </Button>
      <p className={styles.note}>已识别文案：{shown}</p>
    </section>
  );
}

function TextEditor({
  text,
  isWorking,
  onChange,
  onCommit,
  onRevert,
}: LayerTextPanelProps & { text: TextLayerStyle }) {
  const stored = normalizeTextLayerStyle(text);
  /** What the user has changed, until the layer has it: an older state may still arrive in between. */
  const [edited, setEdited] = useState<Partial<TextLayerStyle>>();
  const style = { ...stored, ...edited };
  // Words that couldn't be drawn stay.
  if (edited && !isWorking && style.content === stored.content) setEdited(undefined);
  function patch(fields: Partial<TextLayerStyle>) {
    const next = normalizeTextLayerStyle({ ...style, ...fields });
    if (canonicalJson(next) === canonicalJson(style)) return;
    const changes = { ...edited, ...fields };
    setEdited(changes);
    onChange(changes);
  }
  /** What is typed and is no size yet. Somebody who types 120 has typed 1 on the way. */
  const [typedSize, setTypedSize] = useState<string>();

  const commit = useEffectEvent(onCommit);
  useEffect(() => () => commit(), []);

  return (
    <section className={`cx-stack ${styles.section}`} aria-label="文本" onBlur={onCommit}>
      <header>
        <h3 className="cx-cut cx-title">文本</h3>
        {style.originalImage && (
          <Button size="sm" variant="ghost" onClick={onRevert}>
            还原位图
          </Button>
        )}
      </header>
      <TextArea
        rows={3}
        aria-label="文本内容"
        value={style.content}
        onChange={content => patch({ content })}
      />
      <div className={`cx-row ${styles.row}`}>
        <Select
          aria-label="字体"
          className={styles.grow}
          value={
            fonts.some(({ value }) => value === style.fontFamily) ? style.fontFamily : defaultFont.family
          }
          options={fonts}
          onChange={fontFamily => patch({ fontFamily })}
        />
        <input
          type="number"
          aria-label="字号"
          title="字号（原图像素）"
          className={styles.number}
          min={fontSizeRange.min}
          max={fontSizeRange.max}
          required
          value={typedSize ?? style.fontSize}
          onChange={({ target }) => {
            const isSize = target.validity.valid;
            setTypedSize(isSize ? undefined : target.value);
            if (isSize) patch({ fontSize: Number(target.value) });
          }}
          onBlur={() => {
            if (typedSize) patch({ fontSize: Number(typedSize) });
            setTypedSize(undefined);
          }}
        />
      </div>
      <div className={`cx-row ${styles.row}`}>
        <IconButton
          label="粗体"
          title="粗体"
          active={style.bold}
          aria-pressed={style.bold}
          onClick={() => patch({ bold: !style.bold })}
        >
          <Bold size={15} />
        </IconButton>
        <span className={styles.grow} />
        {aligns.map(({ value, name, Icon }) => (
          <IconButton
            key={value}
            label={name}
            title={name}
            active={style.align === value}
            aria-pressed={style.align === value}
            onClick={() => patch({ align: value })}
          >
            <Icon size={15} />
          </IconButton>
        ))}
      </div>
      <div className={`cx-row ${styles.row}`}>
        <label>
          填充
          <input type="color" value={style.color} onChange={({ target }) => patch({ color: target.value })} />
        </label>
        <label>
          描边
          <input
            type="color"
            value={style.strokeColor}
            onChange={({ target }) => patch({ strokeColor: target.value })}
          />
        </label>
        <input
          type="number"
          aria-label="描边宽"
          title="描边宽（原图像素，0 = 不描边）"
          className={styles.number}
          min={0}
          max={100}
          value={style.strokeWidth}
          onChange={({ target }) =>
            patch({ strokeWidth: Math.min(100, Math.max(0, Number(target.value) || 0)) })
          }
        />
      </div>
    </section>
  );
}
