/*
 * Turns coloured meshes into the text of an FBX file. Each part becomes a geometry, a model and a
 * material with ids of their own, and the connections link them by these ids. The text is put
 * together without tabs and indented at the end.
 */
import type { BufferGeometry } from 'three';
import { mergeVertices } from 'three/examples/jsm/utils/BufferGeometryUtils.js';

export interface FbxPart {
  /** "#rrggbb" */
  colour: string;
  geometry: BufferGeometry;
}

/** Millimetres are enough. */
const short = (value: number) => String(Math.round(value * 1000) / 1000);

const list = (name: string, values: readonly string[]) =>
  `${name}: *${values.length} {\na: ${values.join(',')}\n}`;

/** The parts as one FBX file, as text. It has no normals: whoever reads it makes them. */
export function writeFbx(name: string, parts: readonly FbxPart[]): string {
  const objects: string[] = [];
  const connections: string[] = [];
  parts.forEach(({ colour, geometry }, index) => {
    // Ids are unique across parts: the first gets 11, 12 and 13, the second 21, 22 and 23. 0 stays
    // free for the scene's root.
    const [shape, model, material] = [1, 2, 3].map(kind => (index + 1) * 10 + kind);
    // A copy, because attributes are deleted from it and the caller's geometry must keep them.
    const bare = geometry.clone();
    for (const attribute of Object.keys(bare.attributes)) {
      if (attribute !== 'position') bare.deleteAttribute(attribute);
    }
    // Corners merge only where all their attributes agree, so normals had to go first. Merging can
    // pull a tiny triangle's corners together; such triangles are dropped below.
    const welded = mergeVertices(bare, 0.0005);
    const corners = [...(welded.index?.array ?? [])];
    const triangles: number[] = [];
    for (let at = 0; at < corners.length; at += 3) {
      const [a, b, c] = corners.slice(at, at + 3) as [number, number, number];
      // The last corner of a polygon is written as its complement.
      if (a !== b && b !== c && a !== c) triangles.push(a, b, ~c);
    }
    const points = Array.from(welded.getAttribute('position').array, short);
    const rgb = [1, 3, 5].map(at => short(Number.parseInt(colour.slice(at, at + 2), 16) / 255));
    objects.push(
      `Geometry: ${shape}, "Geometry::", "Mesh" {
${list('Vertices', points)}
${list('PolygonVertexIndex', triangles.map(String))}
GeometryVersion: 124
LayerElementMaterial: 0 {
MappingInformationType: "AllSame"
ReferenceInformationType: "IndexToDirect"
Materials: *1 {
a: 0
}
}
}`,
      `Model: ${model}, "Model::${name}_${index}", "Mesh" {\nVersion: 232\n}`,
      `Material: ${material}, "Material::${name}_${index}", "" {
ShadingModel: "lambert"
Properties70:  {
P: "DiffuseColor", "Color", "", "A",${rgb.join(',')}
}
}`,
    );
    connections.push(`C: "OO",${model},0`, `C: "OO",${shape},${model}`, `C: "OO",${material},${model}`);
  });
  const text = `; FBX 7.4.0 project file
FBXHeaderExtension:  {
FBXVersion: 7400
}
Objects:  {
${objects.join('\n')}
}
Connections:  {
${connections.join('\n')}
}
`;
  return indent(text);
}

/** The reader tells a file's levels by their tabs. */
function indent(text: string): string {
  let level = 0;
  return text
    .split('\n')
    .map(line => {
      // A closing brace belongs to the outer level, so the level drops before its line is written
      // and rises only after an opening one.
      if (line.endsWith('}')) level--;
      const indented = '\t'.repeat(level) + line;
      if (line.endsWith('{')) level++;
      return indented;
    })
    .join('\n');
}
