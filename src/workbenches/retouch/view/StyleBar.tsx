import { Minus, MoveUpRight, Palette, Redo, Slash, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { IconButton } from '@/kit/controls/IconButton';
import { Slider } from '@/kit/controls/Slider';
import { Tooltip } from '@/kit/overlays/Tooltip';
import {
  ANNOTATION_COLORS,
  CORNER_RADIUS_PRESETS,
  FONT_SIZE_PRESETS,
  type MarkStyle,
  STROKE_STYLES,
  STROKE_WIDTH_PRESETS,
} from '../records';
import { dashPattern } from '../scene/marks';
import type { RetouchScene } from '../scene/openScene';
import styles from './styleBar.module.css';

interface ChoiceProps {
  name: string;
  isChosen: boolean;
  onChoose(): void;
  children: ReactNode;
}

function Choice({ name, isChosen, onChoose, children }: ChoiceProps) {
  return (
    <Tooltip content={name}>
      <button
        type="button"
        aria-label={name}
        aria-pressed={isChosen}
        onPointerDown={event => event.preventDefault()}
        onClick={onChoose}
      >
        {children}
      </button>
    </Tooltip>
  );
}

const Row = ({ title, children }: { title?: string; children: ReactNode }) => (
  <section>
    {title && <h4>{title}</h4>}
    <div className={styles.row}>{children}</div>
  </section>
);

/** Sets the style of the selected marks, and of the next ones. */
export function StyleBar({ scene }: { scene: RetouchScene }) {
  const style = useStore(scene.state, state => state.style);
  const isOpen = useStore(scene.state, state => state.isStyleBarOpen);
  const setOpen = (isStyleBarOpen: boolean) => scene.state.setState({ isStyleBarOpen });
  const { setStyle } = scene;
  const choosing = <Field extends keyof MarkStyle>(field: Field, value: MarkStyle[Field]) => ({
    isChosen: style[field] === value,
    onChoose: () => setStyle({ [field]: value }),
  });

  if (!isOpen)
    return (
      <Tooltip content="展开标注样式" placement="right">
        <IconButton
          label="展开标注样式"
          size="lg"
          className={`cx-panel ${styles.folded}`}
          onClick={() => setOpen(true)}
        >
          <Palette />
        </IconButton>
      </Tooltip>
    );
  return (
    <fieldset aria-label="标注样式" className={`cx-panel ${styles.bar}`}>
      <header>
        标注样式
        <Tooltip content="收起">
          <IconButton label="收起标注样式" size="sm" onClick={() => setOpen(false)}>
            <X size={14} />
          </IconButton>
        </Tooltip>
      </header>
      <section>
        <h4>颜色</h4>
        <div className={styles.colors}>
          {ANNOTATION_COLORS.map(color => (
            <Choice key={color} name={`颜色 ${color}`} {...choosing('color', color)}>
              <i style={{ background: color }} />
            </Choice>
          ))}
        </div>
      </section>
      <section>
        <h4>粗细</h4>
        <Slider
          aria-label="粗细"
          min={1}
          max={20}
          step={1}
          value={style.strokeWidth}
          onChange={strokeWidth => setStyle({ strokeWidth })}
        />
        <div className={styles.row}>
          {STROKE_WIDTH_PRESETS.map(({ id, width }) => (
            <Choice key={id} name={`粗细 ${id}`} {...choosing('strokeWidth', width)}>
              {id}
            </Choice>
          ))}
        </div>
      </section>
      <Row title="字号">
        {FONT_SIZE_PRESETS.map(fontSize => (
          <Choice key={fontSize} name={`字号 ${fontSize}`} {...choosing('fontSize', fontSize)}>
            <span style={{ fontSize: 10 + fontSize / 8 }}>Aa</span>
          </Choice>
        ))}
      </Row>
      <Row title="圆角">
        {CORNER_RADIUS_PRESETS.map(({ radius, demo }) => (
          <Choice key={radius} name={`圆角 ${radius}`} {...choosing('cornerRadius', radius)}>
            <i className={styles.corner} style={{ borderStartStartRadius: demo }} />
          </Choice>
        ))}
      </Row>
      <Row title="线型">
        {STROKE_STYLES.map(({ id, label }) => (
          <Choice key={id} name={label} {...choosing('strokeStyle', id)}>
            <svg width="26" height="4" aria-hidden>
              <path
                d="M1 2H25"
                stroke="currentColor"
                strokeWidth="2"
                strokeDasharray={dashPattern(id, 2)?.join()}
              />
            </svg>
          </Choice>
        ))}
      </Row>
      <Row title="箭头">
        <Choice name="直线箭头" {...choosing('arrowShape', 'straight')}>
          <Slash size={16} />
        </Choice>
        <Choice name="弧线箭头" {...choosing('arrowShape', 'curved')}>
          <Redo size={16} />
        </Choice>
      </Row>
      <Row>
        <Choice name="无箭头（直线）" {...choosing('arrowHead', 'none')}>
          <Minus size={16} />
        </Choice>
        <Choice name="带三角箭头" {...choosing('arrowHead', 'triangle')}>
          <MoveUpRight size={16} />
        </Choice>
      </Row>
    </fieldset>
  );
}
