import { memo, type ReactNode, type Ref } from 'react';
import styles from './fox.module.css';
import type { FoxPart } from './records';

interface PartProps {
  name: FoxPart | 'accent' | 'body';
  /** The point about which the part turns and grows, in hundredths of the drawing. */
  at?: [x: number, y: number];
  isHidden?: boolean;
  children: ReactNode;
}

/** A layer of its own, which the browser's compositor can move without drawing it again. */
const Part = ({ name, at: [x, y] = [50, 92], isHidden, children }: PartProps) => (
  <span
    className="cx-fill"
    data-part={name}
    style={{ transformOrigin: `${x}% ${y}%`, ...(isHidden && { opacity: 0 }) }}
  >
    {children}
  </span>
);

const Art = ({ children }: { children: ReactNode }) => (
  <svg viewBox="0 0 100 100" aria-hidden="true">
    {children}
  </svg>
);

const Ear = ({ outer, inner }: { outer: string; inner: string }) => (
  <Art>
    <path className={styles.body} d={outer} />
    <path className={styles.light} d={inner} opacity={0.7} />
  </Art>
);

const Eye = ({ x }: { x: number }) => (
  <Art>
    <ellipse className={styles.ink} cx={x} cy={61} rx={4} ry={5} />
    <circle className={styles.light} cx={x + 1.4} cy={59} r={1.3} />
  </Art>
);

const Face = () => (
  <Part name="face" at={[50, 70]}>
    <Art>
      <path className={styles.light} d="M24 74 Q36 64 50 69 Q64 64 76 74 Q73 90 50 90.5 Q27 90 24 74 Z" />
      <ellipse className={styles.blush} cx={30} cy={70} rx={4.5} ry={2.6} />
      <ellipse className={styles.blush} cx={70} cy={70} rx={4.5} ry={2.6} />
      <path className={styles.ink} d="M46.5 69 Q50 67 53.5 69 Q52.5 73 50 73 Q47.5 73 46.5 69 Z" />
    </Art>
    <Part name="gaze" at={[50, 61]}>
      <Part name="eyeL" at={[39, 61]}>
        <Eye x={39} />
      </Part>
      <Part name="eyeR" at={[61, 61]}>
        <Eye x={61} />
      </Part>
      <Part name="happy" at={[50, 61]} isHidden>
        <Art>
          <path className={styles.line} d="M34.5 63 Q39 56 43.5 63 M56.5 63 Q61 56 65.5 63" />
        </Art>
      </Part>
    </Part>
    <Part name="mouthSmile" at={[50, 76]}>
      <Art>
        <path className={styles.line} d="M45 75.5 Q47.5 79 50 75.5 Q52.5 79 55 75.5" />
      </Art>
    </Part>
    <Part name="mouthO" at={[50, 78]} isHidden>
      <Art>
        <ellipse className={styles.ink} cx={50} cy={78} rx={2.6} ry={3} />
      </Art>
    </Part>
  </Part>
);

/** The agent's fox. `createFoxAnimator` moves its parts by their names. */
export const FoxFigure = memo(function FoxFigure({ ref }: { ref: Ref<HTMLSpanElement> }) {
  return (
    <span ref={ref} className={`cx-fill ${styles.fox}`} aria-hidden="true">
      <Part name="shadow" at={[50, 93]}>
        <Art>
          <ellipse className={styles.shadow} cx={50} cy={93} rx={25} ry={4} />
        </Art>
      </Part>
      <Part name="rig">
        <Part name="squash">
          <Part name="breath">
            <Part name="tail" at={[72, 85]}>
              <Art>
                <path
                  className={styles.body}
                  d="M68 88 Q88 92 94 76 Q99 60 88 50 Q87 62 80 68 Q70 74 68 88 Z"
                />
                <path className={styles.light} d="M88 50 Q99 60 94.5 74 Q91 66 84.5 64 Q87 58 88 50 Z" />
              </Art>
            </Part>
            <Part name="accent" at={[50, 46]}>
              <Part name="earL" at={[33, 46]}>
                <Ear
                  outer="M22 48 Q15 26 20 13 Q36 20 44 38 Z"
                  inner="M25 41 Q20 28 22.5 20 Q32 26 36 36 Z"
                />
              </Part>
              <Part name="earR" at={[67, 46]}>
                <Ear
                  outer="M78 48 Q85 26 80 13 Q64 20 56 38 Z"
                  inner="M75 41 Q80 28 77.5 20 Q68 26 64 36 Z"
                />
              </Part>
            </Part>
            <Part name="body">
              <Art>
                <path
                  className={styles.body}
                  d="M22 62 L14 70 L21 71 L17 78 L26 77 Z M78 62 L86 70 L79 71 L83 78 L74 77 Z"
                />
                <rect className={styles.body} x={20} y={34} width={60} height={58} rx={27} />
              </Art>
            </Part>
            <Face />
            <Part name="armL" at={[25.3, 75.4]}>
              <Art>
                <ellipse className={styles.arm} cx={22} cy={78} rx={5.5} ry={6.5} />
              </Art>
            </Part>
            <Part name="armR" at={[70.7, 75.4]}>
              <Art>
                <ellipse className={styles.arm} cx={74} cy={78} rx={5.5} ry={6.5} />
              </Art>
            </Part>
          </Part>
        </Part>
      </Part>
      <Part name="zz" at={[80, 22]} isHidden>
        <Art>
          <text className={styles.zz} x={76} y={26} fontSize={11}>
            z
          </text>
          <text className={styles.zz} x={84} y={16} fontSize={7}>
            z
          </text>
        </Art>
      </Part>
    </span>
  );
});
