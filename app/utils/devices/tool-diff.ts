/*
 * Builds the diff text for a step that writes a file: the result of the call is searched first,
 * and the arguments serve only when it holds no diff.
 */
import { textArgument, toolTarget, type ToolArguments } from '~/utils/devices/tool-arguments'
import { WRITE_TOOLS } from '~/utils/devices/tools'

/** What a written file's step shows as changed: the device's own comparison, else what was written. */
export function toolDiffText(tool: string, args: ToolArguments, result: string | null | undefined): string | undefined {
  if (!WRITE_TOOLS.has(tool)) return undefined
  return diffOfResult(result?.trim() ?? '') ?? diffOfArguments(tool, args)
}

function diffOfResult(result: string): string | undefined {
  const { diff } = parseObject(result)
  if (typeof diff === 'string' && diff.trim()) return diff
  // A result that is itself a diff is known by how it begins, which relies on the caller having
  // trimmed it.
  return /^(?:---|@@|diff --git)/.test(result) ? result : undefined
}

function diffOfArguments(tool: string, args: ToolArguments): string | undefined {
  const isEdit = tool === 'edit_file'
  const removed = isEdit ? linesOf(textArgument(args, 'oldString')) : []
  const added = linesOf(textArgument(args, isEdit ? 'newString' : 'content'))
  const changes = [...removed.map((line) => `-${line}`), ...added.map((line) => `+${line}`)]
  if (!changes.length) return undefined
  const path = toolTarget(tool, args)
  return [...path ? [`--- a/${path}`, `+++ b/${path}`] : [], ...changes].join('\n')
}

/**
 * One final line break is dropped, so `x\n` is one line; empty text gives no lines instead of a
 * blank one.
 */
function linesOf(text: string): string[] {
  return text ? text.replace(/\r?\n$/, '').split(/\r?\n/) : []
}

function parseObject(text: string): { diff?: unknown } {
  try {
    // `Object` turns a parsed `null` into `{}`, so that reading `diff` from it can't throw.
    return Object(JSON.parse(text))
  } catch {
    return {}
  }
}
