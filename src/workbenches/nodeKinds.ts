/** Every workbench's kind of node. They come with the home, which packs, imports and compares projects before any tool has loaded. */
import.meta.glob('./*/nodeKind.ts', { eager: true });
