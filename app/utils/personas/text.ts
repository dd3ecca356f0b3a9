export function splitParagraphs(text: string): string[] {
  return text.split(/\n\s*\n/).map((paragraph) => paragraph.trim()).filter(Boolean)
}

/** `*smiles*` tells what a persona does; the stars stay with the text. */
export interface PersonaTextSegment { text: string; action: boolean }

export function splitPersonaActions(text: string): PersonaTextSegment[] {
  return text.split(/(\*[^*\n]+\*)/)
    .map((segment, index) => ({ text: segment, action: index % 2 === 1 }))
    .filter((segment) => segment.text)
}

/** The colour of a persona without a picture, in degrees: always the same for a name. */
export function personaHue(name: string): number {
  let hash = 2166136261
  for (const letter of name) hash = Math.imul(hash ^ letter.codePointAt(0)!, 16777619) >>> 0
  return (hash % 12) * 30 + 10
}
