/*
 * Draws the grid on a single square that follows the camera in each frame. The shader computes the
 * lines from world positions, so they stand still while the square moves beneath them.
 */
import { useFrame } from '@react-three/fiber';
import { useMemo, useRef } from 'react';
import { Color, DoubleSide, type Mesh, ShaderMaterial } from 'three';
import { useDirectorStore } from '../../store/director';
import { themeTriplet } from '../themeValue';

/**
 * This is also half the square's side, so the lines have faded to nothing before its edge could
 * show.
 */
const fadeDistance = 80;

/** The lines' colour: the theme's at a third of its brightness. */
const lineColor = () =>
  new Color(
    `rgb(${themeTriplet('--brand-rgb', '34 211 238')
      .map(channel => Math.round(channel * 0.3))
      .join(',')})`,
  );

/**
 * Lines lie at whole units: at 3.0 the distance to the nearest line is 0 and the line is opaque,
 * at 3.5 it is 0.5. Dividing by fwidth turns that into pixels, which keeps lines about equally
 * thin at any distance. Without depth writes, the transparent square can't hide what is drawn
 * after it.
 */
const createMaterial = () =>
  new ShaderMaterial({
    uniforms: { color: { value: lineColor() }, fadeDistance: { value: fadeDistance } },
    transparent: true,
    depthWrite: false,
    side: DoubleSide,
    vertexShader: `
      varying vec2 at;
      void main() {
        vec4 world = modelMatrix * vec4(position, 1.0);
        at = world.xz;
        gl_Position = projectionMatrix * viewMatrix * world;
      }`,
    fragmentShader: `
      uniform vec3 color;
      uniform float fadeDistance;
      varying vec2 at;
      void main() {
        vec2 width = fwidth(at);
        vec2 lines = abs(fract(at - 0.5) - 0.5) / width;
        float line = 1.0 - min(min(lines.x, lines.y), 1.0);
        // Far away, where lines would be closer together than pixels, they fade out.
        line = mix(line, 0.0, clamp(max(width.x, width.y), 0.0, 1.0));
        float fade = 1.0 - min(distance(at, cameraPosition.xz) / fadeDistance, 1.0);
        gl_FragColor = vec4(color, line * fade);
        if (gl_FragColor.a <= 0.0) discard;
        #include <colorspace_fragment>
      }`,
  });

/** An endless grid on the ground, with a line for each unit. */
export function GroundGrid() {
  const height = useDirectorStore(({ project }) => project.scene.groundHeight);
  const grid = useRef<Mesh>(null);
  // The theme's colour is read here once, when the material is created.
  const material = useMemo(createMaterial, []);
  // Moves the mesh directly, without a React render. Only x and z change, so the height from the
  // store stays.
  useFrame(({ camera }) => {
    grid.current?.position.setX(camera.position.x).setZ(camera.position.z);
  });
  // The small lift keeps the grid from lying in the same plane as the ground.
  return (
    <mesh
      ref={grid}
      rotation-x={-Math.PI / 2}
      position-y={height + 0.002}
      material={material}
      userData={{ hideFromViewportCapture: true }}
    >
      <planeGeometry args={[2 * fadeDistance, 2 * fadeDistance]} />
    </mesh>
  );
}
