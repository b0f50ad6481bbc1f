import { Canvas } from '@react-three/fiber';
import { Component, type ReactNode } from 'react';
import { hasGraphicsCard } from '@/kit/graphicsCard';
import { defaultView } from '../document/defaults';
import { director } from '../store/director';
import { GroundGrid } from './objects/GroundGrid';
import { SceneRoot } from './objects/SceneRoot';
import { ViewCamera } from './view/ViewCamera';
import styles from './viewport.module.css';

/** Tells when the page can't draw in 3D, or no longer. The desk's lists and fields go on working. */
export class DrawingFailure extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <p role="status" className={styles.failure}>
        此设备无法显示 3D 画面
      </p>
    );
  }
}

/** The scene in 3D. A frame is drawn only when something changed. */
export function ViewportCanvas({ children }: { children?: ReactNode }) {
  const isFast = hasGraphicsCard();
  return (
    <DrawingFailure>
      <Canvas
        className="director-canvas"
        frameloop="demand"
        // The processor would need twice as long for smooth edges.
        dpr={isFast ? [1, 1.5] : 1}
        gl={{ antialias: isFast }}
        camera={{ fov: defaultView.fov, position: defaultView.position, near: 0.05, far: 2000 }}
        // Right-clicks are reported too.
        onPointerMissed={({ type }) => type === 'click' && director.openSceneInspector()}
      >
        <ambientLight intensity={1.15} />
        <directionalLight intensity={1.2} position={[8, 10, 6]} />
        <GroundGrid />
        <ViewCamera />
        <SceneRoot />
        {children}
      </Canvas>
    </DrawingFailure>
  );
}
