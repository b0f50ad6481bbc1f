/*
 * Shows a colour on a button and offers others in a popover. The colour belongs to the caller; the
 * state here is just the anchor and whether the panel is open. The panel carries
 * `data-annotate-tools`, by which the text entry field knows not to commit when the focus moves
 * into it.
 */
import { useState } from 'react';
import { Popover } from '@/kit/overlays/Popover';
import swatches from '../../swatches.module.css';
import { NodeToolbarButton } from '../../toolbar/barPieces';
import styles from './drawing.module.css';

/**
 * Keep these in lower case with six digits: they are compared as strings with the current colour,
 * and a native colour input reports that form.
 */
const palette = ['#ef4444', '#f97316', '#facc15', '#22c55e', '#3b82f6', '#a855f7', '#ffffff', '#000000'];

export function ColourButton({ colour, onChange }: { colour: string; onChange(colour: string): void }) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <NodeToolbarButton ref={setAnchor} name="颜色" menuOpen={isOpen} onClick={() => setOpen(!isOpen)}>
        <span className={swatches.dot} style={{ background: colour }} />
      </NodeToolbarButton>
      <Popover open={isOpen} anchorEl={anchor} align="center" onClose={() => setOpen(false)}>
        <div className={`cx-panel ${styles.palette}`} data-annotate-tools>
          {palette.map(offered => (
            <button
              key={offered}
              type="button"
              className={swatches.swatch}
              style={{ background: offered }}
              aria-label={`颜色 ${offered}`}
              aria-pressed={offered === colour}
              onClick={() => {
                // A swatch closes the panel. The custom input leaves it open, as it reports one
                // colour after another while the user drags.
                onChange(offered);
                setOpen(false);
              }}
            />
          ))}
          <label className={swatches.custom} title="自定义颜色">
            <input
              type="color"
              aria-label="自定义颜色"
              value={colour}
              onChange={({ target }) => onChange(target.value)}
            />
          </label>
        </div>
      </Popover>
    </>
  );
}
