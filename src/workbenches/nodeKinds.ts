/** Every workbench's kind of node. The home packs, imports and compares projects before any tool has loaded. */
import.meta.glob('./*/nodeKind.ts', { eager: true });
