/** For a component that loads after the one that holds it: `<LaterPiece :ref="hold" />`. */
export function useLatePiece<Piece>() {
  const piece = shallowRef<Piece | null>(null)
  let arrive: (loaded: Piece) => void
  const arrival = new Promise<Piece>((resolve) => { arrive = resolve })

  function hold(instance: unknown) {
    piece.value = instance as Piece | null
    if (piece.value) arrive(piece.value)
  }
  return { piece, arrival, hold }
}
