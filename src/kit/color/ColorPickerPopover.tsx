import { Pipette, X } from 'lucide-react';
import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Popover, type PopoverProps } from '@/kit/overlays/Popover';
import { Select } from '@/kit/overlays/Select';
import { ColorArea } from './ColorArea';
import { ColorTextInput } from './ColorTextInput';
import styles from './color.module.css';
import { type ColorFormat, digitsOf, hsvOf, joinAlpha, rgbOf, shownHue, splitAlpha } from './colorValue';

export interface ColorProps {
  /** Hex digits without "#". */
  value?: string;
  /** Every colour on the way. */
  onChange?: (value: string) => void;
  /** Called once for a drag, an entry or a pick, after its last `onChange`. */
  onChangeEnd?: (value: string) => void;
  /** The picker offers no opacity. */
  opaque?: boolean;
}

export interface ColorPickerPlace {
  side?: PopoverProps['placement'];
  align?: PopoverProps['align'];
}

type ColorPickerPopoverProps = ColorProps &
  ColorPickerPlace &
  Pick<PopoverProps, 'open' | 'onClose' | 'anchorEl'>;

const formats = (['hex', 'rgb', 'hsl', 'hsv'] as const).map(value => ({ value, label: value.toUpperCase() }));

const { EyeDropper } = globalThis as { EyeDropper?: new () => { open(): Promise<{ sRGBHex: string }> } };

export function ColorPickerPopover({
  open,
  anchorEl,
  side = 'left',
  align = 'center',
  ...picker
}: ColorPickerPopoverProps) {
  return (
    <Popover open={open} onClose={picker.onClose} anchorEl={anchorEl} placement={side} align={align}>
      <ColorPicker {...picker} />
    </Popover>
  );
}

function ColorPicker({
  value = 'FFFFFF',
  onChange,
  onChangeEnd,
  opaque = false,
  onClose,
}: ColorProps & { onClose: () => void }) {
  const [format, setFormat] = useState<ColorFormat>('hex');
  const [keptHue, keepHue] = useState(0);
  const dragged = useRef<string>(undefined);
  const { rgb, alpha } = splitAlpha(value);
  const hsv = hsvOf(rgb);
  const hue = shownHue(hsv, keptHue);
  // Near grey and black a colour's own hue is mostly rounding: a drag in the square keeps the one that it began with.
  const drawnHue = dragged.current ? keptHue : hue;

  function drag(color: string, withHue = drawnHue) {
    keepHue(withHue);
    dragged.current = color;
    onChange?.(color);
  }
  function endDrag() {
    const color = dragged.current;
    dragged.current = undefined;
    if (color) onChangeEnd?.(color);
  }
  const endOnUnmount = useEffectEvent(endDrag);
  useEffect(() => () => endOnUnmount(), []);

  function apply(color: string) {
    drag(color);
    endDrag();
  }
  async function pickFromScreen() {
    const picked = EyeDropper && (await new EyeDropper().open().catch(() => undefined));
    // Despite its name, the answer is "rgba(…)" on some systems.
    const digits = picked && digitsOf(picked.sRGBHex);
    if (digits) apply(joinAlpha(splitAlpha(digits).rgb.toLowerCase(), alpha));
  }

  return (
    <div
      role="dialog"
      aria-label="颜色选择器"
      className={`cx-panel ${styles.picker}`}
      style={{ '--hue': drawnHue, '--rgb': `#${rgb}` } as CSSProperties}
    >
      <header className={styles.row}>
        <span className={styles.title}>自定义</span>
        {EyeDropper && (
          <IconButton size="sm" label="从屏幕取色" onClick={pickFromScreen}>
            <Pipette />
          </IconButton>
        )}
        <IconButton size="sm" label="关闭" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      <ColorArea
        label="饱和度与明度"
        className={styles.square}
        x={hsv.s}
        y={1 - hsv.v}
        onMove={({ x, y }) => drag(joinAlpha(rgbOf({ h: drawnHue, s: x, v: 1 - y }), alpha))}
        onEnd={endDrag}
      />
      <ColorArea
        label="色相"
        className={styles.hue}
        x={drawnHue / 360}
        y={0.5}
        onMove={({ x }) =>
          hsv.s > 0 ? drag(joinAlpha(rgbOf({ ...hsv, h: x * 360 }), alpha), x * 360) : keepHue(x * 360)
        }
        onEnd={endDrag}
      />
      {!opaque && (
        <ColorArea
          label="不透明度"
          className={styles.opacity}
          x={alpha}
          y={0.5}
          onMove={({ x }) => drag(joinAlpha(rgb, x))}
          onEnd={endDrag}
        />
      )}
      <footer className={styles.row}>
        <Select
          aria-label="颜色格式"
          className={styles.format}
          value={format}
          onChange={setFormat}
          options={formats}
        />
        <div className={styles.field}>
          <ColorTextInput value={value} format={format} onApply={apply} />
        </div>
      </footer>
    </div>
  );
}
