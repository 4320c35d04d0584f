const MAX_LATIN_CODE = 0xff;
const TOP = 780;
const LINE_HEIGHT = 20;

/**
 * One page with a title and lines, in a font that every reader has. It only knows the letters of
 * Western Europe: for any others the answer is null.
 */
export function writePdf(title: string, lines: string[]): Buffer | null {
  const isWritable = [title, ...lines].every((line) =>
    [...line].every((letter) => (letter.codePointAt(0) ?? 0) <= MAX_LATIN_CODE),
  );
  if (!isWritable) return null;
  const text = [
    `BT /F1 18 Tf 56 ${TOP} Td (${escaped(title)}) Tj /F1 12 Tf`,
    ...lines.map((line) => `0 -${LINE_HEIGHT} Td (${escaped(line)}) Tj`),
    'ET',
  ].join('\n');
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ];

  let file = '%PDF-1.4\n';
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const count = objects.length + 1;
  file += `xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file, 'latin1');
}

const escaped = (text: string) => text.replace(/[\\()]/g, '\\$&');
