import { CanvasTexture, type Scene, Sprite, SpriteMaterial, SRGBColorSpace } from 'three';
import type { LongStripActor } from './records';

const haloSuffix = '__halo';

/** The shapes of a mannequin below its head: body, arms and legs. */
const limbs: [x: number, y: number, width: number, height: number, radius: number][] = [
  [90, 128, 76, 142, 28],
  [66, 150, 32, 130, 18],
  [158, 150, 32, 130, 18],
  [98, 266, 26, 180, 18],
  [132, 266, 26, 180, 18],
];

function drawSilhouette(): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: 256, height: 512 });
  const context = canvas.getContext('2d');
  if (!context) return canvas;
  context.fillStyle = '#ffffff';
  context.beginPath();
  context.arc(128, 74, 42, 0, 2 * Math.PI);
  context.fill();
  for (const [x, y, width, height, radius] of limbs) {
    context.beginPath();
    context.roundRect(x, y, width, height, radius);
    context.fill();
  }
  return canvas;
}

const selectedSize = 1.08;
const haloSize = 1.24;

/** Creates the mannequins of a scene. `rise` is the height of its picture, in the space in which their heights count. */
export function createMannequins(scene: Scene, rise: number) {
  const texture = new CanvasTexture(drawSilhouette());
  texture.colorSpace = SRGBColorSpace;
  let sprites: Sprite[] = [];

  function place(sprite: Sprite, { yawRatio, baseY, scale }: LongStripActor, size: number) {
    const around = yawRatio * 2 * Math.PI;
    sprite.position.set(482 * Math.sin(around), baseY * rise + 48 * scale, 482 * Math.cos(around));
    sprite.scale.set(38 * scale * size, 96 * scale * size, 1);
  }

  function add(actor: LongStripActor, name: string, color: string, size: number, opacity = 1) {
    const material = new SpriteMaterial({
      map: texture,
      color,
      opacity,
      transparent: true,
      depthTest: false,
      depthWrite: false,
      rotation: (-actor.rotationDeg * Math.PI) / 180,
    });
    const sprite = new Sprite(material);
    sprite.name = name;
    // Later mannequins are drawn over earlier ones.
    sprite.renderOrder = sprites.length + 1;
    place(sprite, actor, size);
    scene.add(sprite);
    sprites.push(sprite);
  }

  function clear() {
    for (const sprite of sprites) {
      scene.remove(sprite);
      sprite.material.dispose();
    }
    sprites = [];
  }

  return {
    show(actors: readonly LongStripActor[], selectedId: string | undefined) {
      clear();
      for (const actor of actors) {
        const isSelected = actor.id === selectedId;
        const size = isSelected ? selectedSize : 1;
        if (isSelected) add(actor, `${actor.id}${haloSuffix}`, '#a78bfa', size * haloSize, 0.9);
        add(actor, actor.id, actor.color, size);
      }
    },
    /** Moves a mannequin with the pointer, before the list is updated. */
    move(actor: LongStripActor) {
      for (const sprite of sprites) {
        if (sprite.name === actor.id) place(sprite, actor, selectedSize);
        else if (sprite.name === `${actor.id}${haloSuffix}`) place(sprite, actor, selectedSize * haloSize);
      }
    },
    /** The id of the mannequin that a sprite or its halo belongs to. */
    idOf: (sprite: { name: string }) => sprite.name.replace(haloSuffix, ''),
    get sprites(): readonly Sprite[] {
      return sprites;
    },
    /** Shows or hides the halo of the selected mannequin, which captures must not contain. */
    setHalo(isShown: boolean) {
      for (const sprite of sprites) if (sprite.name.endsWith(haloSuffix)) sprite.visible = isShown;
    },
    dispose() {
      clear();
      texture.dispose();
    },
  };
}
