@echo off
rem Runs the current release of the station, and again whenever it asks for that.
setlocal
set "here=%~dp0"
set "again="

:start
for /f "usebackq" %%r in ("%here%current") do set "release=%%r"
"%here%releases\%release%\node.exe" "%here%releases\%release%\host\start.mjs" %* %again%
set "code=%errorlevel%"
rem A newer release is there. The browser still shows the page, which finds its station again.
if %code% == 75 (
  set "again=--no-open"
  goto start
)
rem 0, 2 and the number of Ctrl-C: it was stopped, or has told why it can't start.
if %code% == 0 exit /b 0
if %code% == 2 exit /b 2
if %code% == -1073741510 exit /b %code%
if not exist "%here%trial" exit /b %code%
copy /y "%here%current" "%here%taken-back" > nul
move /y "%here%trial" "%here%current" > nul
goto start
