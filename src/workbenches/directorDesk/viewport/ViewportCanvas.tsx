import { Canvas } from '@react-three/fiber';
import { type ReactNode, useEffect, useState } from 'react';
import { hasGraphicsCard } from '@/kit/graphicsCard';
import { PartBoundary } from '@/kit/late/PartBoundary';
import { Spinner } from '@/kit/status/Loading';
import { defaultView } from '../document/defaults';
import { provideViewportCapture } from '../store/bindings';
import { director } from '../store/director';
import { useIsLoading } from '../store/loading';
import { PanoramaBackdrop } from './backdrop/PanoramaBackdrop';
import { noDrawing } from './noDrawing';
import { GroundGrid } from './objects/GroundGrid';
import { SceneRoot } from './objects/SceneRoot';
import styles from './viewport.module.css';

const noDrawingMessage = (
  <p role="status" className={styles.failure}>
    {noDrawing}
  </p>
);

/** Shown where the machine can't draw in 3D. The desk's lists and fields still work. */
function NoDrawing() {
  useEffect(() => provideViewportCapture(() => Promise.reject(new Error(noDrawing))), []);
  return noDrawingMessage;
}

/** The scene in 3D. A frame is drawn only when something changed. */
export function ViewportCanvas({ children }: { children?: ReactNode }) {
  const isFast = hasGraphicsCard();
  const isLoading = useIsLoading();
  const [isLost, setIsLost] = useState(false);
  const [isBackdropMissing, setIsBackdropMissing] = useState(false);
  return (
    <PartBoundary failed={<NoDrawing />}>
      <Canvas
        className="director-canvas"
        frameloop="demand"
        // The processor would need twice as long for smooth edges.
        dpr={isFast ? [1, 1.5] : 1}
        gl={{ antialias: isFast }}
        camera={{ fov: defaultView.fov, position: defaultView.position, near: 0.05, far: 2000 }}
        onCreated={({ gl: { domElement }, invalidate }) => {
          domElement.addEventListener('webglcontextlost', () => setIsLost(true));
          domElement.addEventListener('webglcontextrestored', () => {
            setIsLost(false);
            invalidate();
          });
        }}
        // Right-clicks are reported too.
        onPointerMissed={({ type }) => type === 'click' && director.openSceneInspector()}
      >
        {/* The backdrop's texture is lost with the graphics context, so the component is mounted anew. */}
        {!isLost && <PanoramaBackdrop onFailure={setIsBackdropMissing} />}
        <ambientLight intensity={1.15} />
        <directionalLight intensity={1.2} position={[8, 10, 6]} />
        <GroundGrid />
        <SceneRoot />
        {children}
      </Canvas>
      {isLost && noDrawingMessage}
      {isLoading && (
        <div role="status" className={styles.card}>
          <Spinner size={24} />
          场景加载中…
        </div>
      )}
      {isBackdropMissing && (
        <div role="status" className={styles.card}>
          <strong>全景图加载失败</strong>
          请重新导入 JPG / PNG / WEBP 图片
        </div>
      )}
    </PartBoundary>
  );
}
