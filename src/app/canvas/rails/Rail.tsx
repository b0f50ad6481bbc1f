import { Fragment, useEffect, useRef } from 'react';
import { listen } from '@/common/listen';
import { coversCanvas } from '@/kit/covers/covers';
import { zLayers } from '@/kit/zLayers';
import { RailEntry } from './RailEntry';
import styles from './rail.module.css';
import { isShown, type RailItem } from './records';
import { useRailPopovers } from './useRailPopovers';

interface RailProps {
  label: string;
  side: 'left' | 'right';
  items: readonly RailItem[];
  /** A pinned popover gives way to a press elsewhere and to the next entry under the pointer. */
  pinsLoosely?: boolean;
}

/** A column of entries along an edge of the editor. */
export function Rail({ label, side, items, pinsLoosely = false }: RailProps) {
  const rail = useRef<HTMLElement>(null);
  const popovers = useRailPopovers();
  const { openId, closeAll, hoverOpen } = popovers;

  useEffect(() => coversCanvas('rail')(rail.current), []);

  const closesOnPress = pinsLoosely && openId !== null;
  useEffect(() => {
    if (!closesOnPress) return;
    const close = ({ target }: PointerEvent) => rail.current?.contains(target as Node) || closeAll();
    return listen(document, 'pointerdown', close, { capture: true });
  }, [closesOnPress, closeAll]);

  function switchTo(id: string) {
    if (pinsLoosely && id !== openId) closeAll();
    hoverOpen(id);
  }
  const shown = items.filter(isShown);
  const firstAtFoot = shown.find(({ anchor }) => anchor === 'bottom');
  return (
    <nav
      ref={rail}
      aria-label={label}
      className={styles[side]}
      data-rail={side}
      style={{ zIndex: openId ? zLayers.POPOVER : zLayers.CHROME }}
    >
      {shown.map(item => (
        <Fragment key={item.id}>
          {item === firstAtFoot && <span className={styles.space} />}
          {item.startsSection && <hr className={styles.line} />}
          <RailEntry
            item={item}
            popovers={{ ...popovers, hoverOpen: switchTo }}
            placement={side === 'left' ? 'right' : 'left'}
          />
        </Fragment>
      ))}
    </nav>
  );
}
