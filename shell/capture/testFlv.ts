export const FLV_HEADER = Buffer.from('FLV\x01\x01\0\0\0\x09\0\0\0\0', 'latin1');

/** A part of an FLV stream; 9 is the kind of those with pictures. */
export function flvTag(kind: number, data: Buffer): Buffer {
  const header = Buffer.alloc(11);
  header.writeUInt8(kind, 0);
  header.writeUIntBE(data.length, 1, 3);
  const end = Buffer.alloc(4);
  end.writeUInt32BE(header.length + data.length);
  return Buffer.concat([header, data, end]);
}
