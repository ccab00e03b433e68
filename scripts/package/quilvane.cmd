@echo off
rem Runs the current release of the station, and again whenever it asks for that.
setlocal
set "here=%~dp0"
set "again="

:start
for /f "usebackq" %%r in ("%here%current") do set "release=%%r"
"%here%releases\%release%\node.exe" "%here%releases\%release%\host\start.mjs" %* %again% & goto ended

rem Windows reads on only now, perhaps in the file of a newer version: each has this label.
:ended
set "code=%errorlevel%"
rem A newer release is there. The browser still shows the page, which finds its station again.
if %code% == 75 (
  set "again=--no-open"
  goto start
)
rem It was stopped, the second time by Ctrl-C.
if %code% == 0 exit /b 0
if %code% == -1073741510 exit /b %code%
rem It has told why it can't start.
if %code% == 2 goto failed
if exist "%here%trial-%release%" (
  echo Version %release% does not work here. The one before it takes its place.
  move /y "%here%trial-%release%" "%here%current" > nul
)
rem Another release may have its turn also when this one has failed while it made way.
set "next=%release%"
for /f "usebackq" %%r in ("%here%current") do set "next=%%r"
if not "%next%" == "%release%" goto start

:failed
rem After a double click, the window would close before anybody has read why.
if "%~1" == "" pause
exit /b %code%
