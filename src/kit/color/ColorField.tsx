import { type ComponentProps, type CSSProperties, useState } from 'react';
import { classNames } from '../classNames';
import { type ColorPickerPlace, ColorPickerPopover, type ColorProps } from './ColorPickerPopover';
import { ColorTextInput } from './ColorTextInput';
import styles from './color.module.css';
import { splitAlpha } from './colorValue';

type ColorFieldProps = ColorProps & ColorPickerPlace & Omit<ComponentProps<'div'>, 'onChange'>;

/** A colour's digits, and a swatch that opens the picker. */
export function ColorField({
  value = 'FFFFFF',
  onChange,
  onChangeEnd,
  opaque,
  side,
  align,
  className,
  ...container
}: ColorFieldProps) {
  const [swatch, setSwatch] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  const { alpha } = splitAlpha(value);
  return (
    <div {...container} className={classNames(styles.field, className)}>
      <button
        ref={setSwatch}
        type="button"
        aria-label="选择颜色"
        aria-expanded={open}
        className={styles.swatch}
        style={{ '--color': `#${value}` } as CSSProperties}
        onClick={() => setOpen(!open)}
      />
      <ColorTextInput
        value={value}
        format="hex"
        onApply={color => {
          onChange?.(color);
          onChangeEnd?.(color);
        }}
      />
      {alpha < 1 && <span className={styles.share}>{Math.round(alpha * 100)}%</span>}
      <ColorPickerPopover
        open={open}
        value={value}
        onChange={onChange}
        onChangeEnd={onChangeEnd}
        opaque={opaque}
        side={side}
        align={align}
        anchorEl={swatch}
        onClose={() => setOpen(false)}
      />
    </div>
  );
}
