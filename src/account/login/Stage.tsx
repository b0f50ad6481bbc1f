import { AudioLines, Image, Play, Type } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './stage.module.css';

/** A node of the painted canvas; `at` is its place on the 600 × 500 stage. */
function Node({
  at: [left, top],
  width,
  icon,
  label,
  children,
}: {
  at: [number, number];
  width: number;
  icon: ReactNode;
  label: string;
  children: ReactNode;
}) {
  return (
    <div className={styles.node} style={{ left, top, width }}>
      <span className={styles.label}>
        {icon}
        {label}
      </span>
      {children}
    </div>
  );
}

/** The same hills at two moments, as a picture and as the clip made from it. */
function Hills({ sun }: { sun: number }) {
  return (
    <svg className={styles.hills} viewBox="0 0 220 132" preserveAspectRatio="xMidYMid slice" aria-hidden>
      <rect width="220" height="132" className={styles.sky} />
      <circle cx={sun} cy="52" r="17" className={styles.sun} />
      <path d="M0 92c30-26 58-30 92-8s66 10 128-22v70H0z" className={styles.far} />
      <path d="M0 112c44-24 84-20 124-6s66 4 96-10v36H0z" className={styles.near} />
    </svg>
  );
}

const levels = [6, 12, 20, 14, 26, 18, 30, 22, 12, 24, 16, 28, 20, 10, 18, 26, 14, 8];

/** What the studio is, at a glance: a sentence becomes a picture, a film and its sound on one canvas. */
export function Stage() {
  return (
    <aside className={styles.stage} aria-hidden>
      <div className={styles.canvas}>
        <svg className={styles.links} viewBox="0 0 600 500" aria-hidden>
          <path d="M212 111C256 111 256 183 300 183" />
          <path d="M524 183c62 0 62 106 0 106H330c-56 0-56 118 26 118" />
          <path d="M220 443C288 443 288 407 356 407" />
        </svg>
        <Node at={[20, 70]} width={192} icon={<Type size={12} />} label="文字">
          <p className={styles.prompt}>黄昏的山谷，远处有风，镜头缓缓推近</p>
        </Node>
        <Node at={[300, 112]} width={224} icon={<Image size={12} />} label="图片">
          <Hills sun={150} />
        </Node>
        <Node at={[356, 336]} width={224} icon={<Play size={12} />} label="视频">
          <Hills sun={96} />
          <span className={styles.progress} />
        </Node>
        <Node at={[20, 412]} width={200} icon={<AudioLines size={12} />} label="声音">
          <div className={styles.wave}>
            {levels.map((height, index) => (
              <i key={index} style={{ height }} />
            ))}
          </div>
        </Node>
      </div>
      <p className={styles.motto}>从一句话，到一部片</p>
      <p className={styles.sub}>文字、图片、视频与声音，都在同一张画布上</p>
    </aside>
  );
}
