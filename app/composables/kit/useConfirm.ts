export interface Question {
  title: string
  text?: string
  /** The answer that goes on: "Удалить группу". */
  confirm: string
  cancel?: string
  danger?: boolean
}

interface OpenQuestion extends Question { answer: (isSure: boolean) => void }

/** Shown one after another by the popup layer. */
export const openQuestions = shallowRef<OpenQuestion[]>([])

/** `if (await confirm({ title, confirm: … })) …` asks in a dialog. Who goes away has not confirmed, and a double click asks once. */
export function useConfirm() {
  let asked: OpenQuestion | undefined
  onScopeDispose(() => asked?.answer(false))

  return (question: Question) => new Promise<boolean>((resolve) => {
    if (asked) return resolve(false)
    const opened = asked = {
      ...question,
      answer(isSure: boolean) {
        asked = undefined
        openQuestions.value = openQuestions.value.filter((other) => other !== opened)
        resolve(isSure)
      },
    }
    openQuestions.value = [...openQuestions.value, opened]
  })
}
