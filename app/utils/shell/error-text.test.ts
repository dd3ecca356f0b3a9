/*
 * Checks which title and hint an error page gets, and which server texts are let through: in
 * English only known ones, in Russian those with a Cyrillic letter.
 */
import { expect, test } from 'vitest'
import { errorText, type PageError } from './error-text'

/**
 * Returns an unknown key unchanged, so the expected values below show which key was chosen.
 */
const text = (key: string) => ({ 'pages.error.notFound': 'Page not found', 'pages.templates.notFound': 'Template not found' })[key] ?? key

// A text let through becomes the title of a 404, but the hint of other errors.
test.each<[PageError, string, string, string]>([
  [{ statusCode: 404, statusMessage: 'Шаблон не найден' }, 'ru', 'Шаблон не найден', 'pages.error.notFoundHint'],
  [{ statusCode: 404, statusMessage: 'Template not found' }, 'en', 'Template not found', 'pages.error.notFoundHint'],
  [{ statusCode: 404, statusMessage: 'No such row' }, 'en', 'Page not found', 'pages.error.notFoundHint'],
  [{ statusCode: 500, statusMessage: 'Internal Server Error' }, 'ru', 'pages.error.wrong', 'pages.error.wrongHint'],
  [{ statusCode: 500, statusMessage: 'Файл занят' }, 'ru', 'pages.error.wrong', 'Файл занят'],
  [{ statusCode: 500, message: 'Failed to fetch dynamically imported module: /x.js' }, 'ru', 'pages.error.updated', 'pages.error.updatedHint'],
])('%o in %s', (error, locale, title, hint) => {
  expect(errorText(error, locale, text)).toEqual({ title, hint })
})
